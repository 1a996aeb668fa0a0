/*
 * Bundles a small program that installs the handlers, runs it in a process of its own and closes
 * its output pipes before it raises errors. The exit code and the log file then show whether it
 * survived and what it logged.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { build } from 'esbuild';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../testing/temporary-folder';

test('the process outlives stray errors, also when nobody reads its output any more', async () => {
  const folder = temporaryFolder();
  const program = path.join(folder, 'program.mjs');
  await build({
    stdin: {
      resolveDir: import.meta.dirname,
      contents: `
        import { app } from 'electron';
        import { installLastResortErrorHandlers } from './last-resort-errors';
        app.setPath('logs', ${JSON.stringify(folder)});
        installLastResortErrorHandlers();
        process.stdin.once('data', () => {
          setTimeout(() => { throw new Error('stray') });
          Promise.reject('reason');
          setTimeout(() => process.stdout.write('into the closed pipe'), 20);
          setTimeout(() => process.exit(7), 200);
        });
        console.log('ready');`,
    },
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
    alias: { electron: path.resolve(import.meta.dirname, '../../testing/electron-double.ts') },
  });
  const child = spawn(process.execPath, [program], { env: { ...process.env, TMPDIR: folder } });
  // The program prints "ready" last, after it has installed the handlers and begun to listen to
  // its input, so "go" can't arrive too early.
  await once(child.stdout, 'data');
  child.stdout.destroy();
  child.stderr.destroy();
  child.stdin.write('go');

  // Code 7 comes from the program's own timer after 200 ms, while Node ends with code 1 after an
  // unhandled error. Null means that no signal ended it.
  expect(await once(child, 'exit')).toEqual([7, null]);
  const scopes = readFileSync(path.join(folder, 'app-errors.log'), 'utf8').match(/"scope":"[^"]*"/g);
  // Exactly two entries also prove that the failed write to the closed pipe was not logged as an
  // error.
  expect(scopes?.sort()).toEqual(['"scope":"main.uncaughtException"', '"scope":"main.unhandledRejection"']);
});
