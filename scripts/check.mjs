// Checks types, lint, format and layers in parallel. Fast enough to run before every commit.
import './check-node.mjs';
import { spawn } from 'node:child_process';

const checks = [
  ['node_modules/.bin/tsc', ['--build']],
  ['node_modules/.bin/biome', ['check', '--error-on-warnings', '--max-diagnostics=50']],
  [process.execPath, ['scripts/check-pages.mjs']],
  [process.execPath, ['scripts/check-styles.mjs']],
];

const failed = await Promise.all(
  checks.map(
    ([command, args]) =>
      new Promise((resolve) => spawn(command, args, { stdio: 'inherit' }).on('close', (code) => resolve(code !== 0))),
  ),
);
process.exitCode = failed.includes(true) ? 1 : 0;
