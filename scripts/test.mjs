// Runs everything that CI runs, even on a machine with only Node.js.
import './check-node.mjs';
import { spawnSync } from 'node:child_process';
import { setUp } from './set-up.mjs';

setUp();

const steps = [
  ['npm', ['run', 'check']],
  // Runs these test commands one after another, because each uses all processors.
  ['npx', ['vitest', 'run', '--project', 'node']],
  ['npx', ['vitest', 'run', '--project', 'browser']],
  ['npm', ['run', 'e2e']],
];

for (const [command, args] of steps) {
  const { status } = spawnSync(command, args, { stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
}
