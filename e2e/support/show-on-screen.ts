/*
 * Builds a small X11 program from its C source, starts it on the machine's screen and returns once
 * it has printed something.
 */
import { execFileSync } from 'node:child_process';
import path from 'node:path';
import { exitOf, startProgram } from '../../stand-ins/start-program';
import type { Machine } from './machine';

/** Compiles a program of this folder, such as "pointer-lamp", and runs it in full screen. */
export async function showOnScreen(machine: Machine, name: string): Promise<void> {
  const file = path.join(machine.folder, name);
  execFileSync('gcc', ['-o', file, path.join(import.meta.dirname, `${name}.c`), '-lX11']);
  const program = startProgram(file, [], {
    env: { ...process.env, DISPLAY: machine.screen.display },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // The first output means that the program is ready. An earlier exit rejects, while a later one
  // changes nothing, since the promise is already settled.
  await new Promise((resolve, reject) => {
    program.stdout?.once('data', resolve);
    void exitOf(program).then(() => reject(new Error(`"${name}" has ended.`)));
  });
}
