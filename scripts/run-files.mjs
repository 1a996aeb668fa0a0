import { spawn } from 'node:child_process';
import { readdirSync } from 'node:fs';
import path from 'node:path';

const root = path.resolve(import.meta.dirname, '..');

const CLEAN_UP_MS = 15_000;

/** The names of the TypeScript programs in a folder; ends this one when a wanted name isn't there. */
export function namesIn(folder, wanted) {
  const names = readdirSync(path.join(root, folder))
    .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'))
    .map((file) => path.basename(file, '.ts'));
  const unknown = wanted.find((name) => !names.includes(name));
  if (unknown) {
    console.error(`There is no "${folder}/${unknown}.ts". There are: ${names.join(', ')}.`);
    process.exit(1);
  }
  return wanted.length > 0 ? wanted : names;
}

/** Runs one program and gives what its last line says in JSON; its errors go to this terminal when it has failed. */
export function runFile(file, limitMs) {
  return new Promise((resolve) => {
    const program = spawn(process.execPath, ['--import', 'tsx', file], { cwd: root });
    let [output, errors] = ['', ''];
    program.stdout.setEncoding('utf8').on('data', (text) => {
      output += text;
    });
    program.stderr.setEncoding('utf8').on('data', (text) => {
      errors += text;
    });
    const timer = setTimeout(() => {
      errors += `\n"${file}" did not end within ${limitMs / 1000} seconds.\n`;
      // It cleans up first, if it still can.
      program.kill('SIGTERM');
      setTimeout(() => program.kill('SIGKILL'), CLEAN_UP_MS).unref();
    }, limitMs);
    program.on('close', () => {
      clearTimeout(timer);
      const lines = output.trimEnd().split('\n');
      try {
        resolve({ result: JSON.parse(lines.at(-1)), errors });
      } catch {
        resolve({ result: null, errors: `${output}${errors}` });
      }
    });
  });
}
