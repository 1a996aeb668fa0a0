/*
 * Runs the project's start script as a child process and gathers its output, from which callers
 * learn the address and which explains a failed exit.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { projectFolder } from '../../stand-ins/project-folder';
import type { Machine } from './machine';

const START_LIMIT_MS = 60_000;

export const environmentOf = (machine: Machine) => ({
  ...process.env,
  HOME: machine.home,
  TMPDIR: machine.temporaryFolder,
  XDG_CONFIG_HOME: '',
});

/** Runs `npm start` in this machine's folders. */
export function npmStart(machine: Machine) {
  // The bare `--` makes npm hand the port option to the script. With port 0 the system picks a
  // free port, so the address has to be read from the output.
  const start = spawn('npm', ['start', '--', '--port=0'], {
    cwd: projectFolder(),
    env: environmentOf(machine),
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  let output = '';
  for (const stream of [start.stdout, start.stderr])
    stream.on('data', (text) => {
      output += text;
    });
  const address = () =>
    until(
      'the address',
      () => {
        // Searches all the text so far, since the address may come in any chunk.
        const printed = /http:\/\/127\.0\.0\.1:\d+\/\S+/.exec(output)?.[0];
        if (!printed) throw new Error(output);
        return printed;
      },
      START_LIMIT_MS,
    );
  // Subscribes at once, because an exit before `succeeded` is called would otherwise be missed.
  // The event carries code and signal, hence [0, null].
  const exit = once(start, 'exit');
  const succeeded = async () => assert.deepEqual(await exit, [0, null], output);
  return { address, succeeded };
}
