import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { startProgram } from '../../stand-ins/start-program';

/** Runs this scenario anew in a process that may mount disks. Nobody else sees them, and they end with it. */
export async function takeOwnMounts(): Promise<void> {
  if (process.env.HAS_OWN_MOUNTS) return;
  const command = [process.execPath, ...process.execArgv, ...process.argv.slice(1)];
  const scenario = startProgram('unshare', ['--map-root-user', '--mount', ...command], {
    stdio: 'inherit',
    env: { ...process.env, HAS_OWN_MOUNTS: '1' },
  });
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => scenario.kill(signal));
  const [status] = await once(scenario, 'exit');
  process.exit(status ?? 1);
}

/** Lays an empty disk over the folder while the work goes on. */
export async function onSmallDisk(folder: string, sizeMib: number, work: () => Promise<void>): Promise<void> {
  execFileSync('mount', ['-t', 'tmpfs', '-o', `size=${sizeMib}m`, 'tmpfs', folder]);
  try {
    await work();
  } finally {
    // The folder can't be deleted while a disk is mounted on it.
    execFileSync('umount', ['--lazy', folder]);
  }
}
