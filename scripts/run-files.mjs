import { spawn } from 'node:child_process';
import { readdirSync } from 'node:fs';
import path from 'node:path';

const root = path.resolve(import.meta.dirname, '..');

const CLEAN_UP_MS = 15_000;

/**
 * Finds the TypeScript programs directly in these folders, with their names and files. `wanted` selects some by their
 * name or folder. Ends this process if one doesn't exist.
 */
export function programsIn(folders, wanted) {
  const programs = folders.flatMap((folder) =>
    readdirSync(path.join(root, folder))
      .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'))
      .map((file) => ({ name: path.basename(file, '.ts'), subject: path.basename(folder), file: `${folder}/${file}` })),
  );
  if (wanted.length === 0) return programs;
  return wanted.flatMap((word) => {
    const named = programs.filter(({ name }) => name === word);
    const found = named.length > 0 ? named : programs.filter(({ subject }) => subject === word);
    if (found.length > 0) return found;
    console.error(`There is no "${word}". There are: ${programs.map(({ name }) => name).join(', ')}.`);
    return process.exit(1);
  });
}

/** Runs a program and returns the JSON on its last line. If it fails, its errors are printed. */
export function runFile(file, limitMs, options = []) {
  return new Promise((resolve) => {
    const program = spawn(process.execPath, ['--import', 'tsx', file, ...options], { cwd: root });
    let [output, errors] = ['', ''];
    program.stdout.setEncoding('utf8').on('data', (text) => {
      output += text;
    });
    program.stderr.setEncoding('utf8').on('data', (text) => {
      errors += text;
    });
    const timer = setTimeout(() => {
      errors += `\n"${file}" did not end within ${limitMs / 1000} seconds.\n`;
      // SIGTERM lets the program clean up first.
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
