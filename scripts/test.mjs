// Everything that CI runs, on a machine that may have nothing but Node.js.
import { spawnSync } from 'node:child_process';
import { setUp } from './set-up.mjs';

setUp();

const steps = [
  ['npm', ['run', 'check']],
  ['npx', ['vitest', 'run']],
  ['npm', ['run', 'road']],
];

for (const [command, args] of steps) {
  const { status } = spawnSync(command, args, { stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
}
