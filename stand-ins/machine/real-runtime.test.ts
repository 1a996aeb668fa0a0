/*
 * Runs the relaunch loop against a small script in place of Electron; each launch appends its
 * arguments to a file, which tells the script how often it has run and the test what was started.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { runWithRelaunches } from './real-runtime';

/** Replaces the Electron program. It loads the required module, and asks for a relaunch in its first two launches. */
const RUNTIME = `#!${process.execPath}
const Module = require('node:module');
const { appendFileSync, readFileSync } = require('node:fs');
const app = {};
const load = Module._load;
Module._load = (name, ...rest) => (name === 'electron' ? { app } : load(name, ...rest));
const [option, file, ...others] = process.argv.slice(2);
if (option === '--require') require(file);
appendFileSync(process.env.LAUNCHES, others.join(' ') + '\\n');
if (readFileSync(process.env.LAUNCHES, 'utf8').split('\\n').length < 4) app.relaunch();
process.disconnect();
`;

test('whoever starts the application also starts it anew when it asks for that', async () => {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'lumarek-test-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [program, launches] = [path.join(folder, 'runtime.cjs'), path.join(folder, 'launches')];
  // The script is spawned directly, so it must be executable.
  writeFileSync(program, RUNTIME, { mode: 0o755 });
  await runWithRelaunches(program, ['application', 'Walk.lumarek'], { ...process.env, LAUNCHES: launches });
  // After launches one and two, the text splits into 2 and 3 parts, fewer than 4, so a relaunch
  // follows; the third launch makes it 4, which ends the loop.
  expect(readFileSync(launches, 'utf8')).toBe('application Walk.lumarek\n'.repeat(3));
});
