import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { startProgram } from '../../stand-ins/start-program';

/**
 * Runs this scenario again in a process with its own mount namespace, so that it can mount disks. They disappear with
 * the process.
 */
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

/** Mounts a small empty disk over the folder while `work` runs. */
export async function onSmallDisk(folder: string, sizeMib: number, work: () => Promise<void>): Promise<void> {
  execFileSync('mount', ['-t', 'tmpfs', '-o', `size=${sizeMib}m`, 'tmpfs', folder]);
  try {
    await work();
  } finally {
    // Unmounts the disk, because the folder couldn't be deleted otherwise.
    execFileSync('umount', ['--lazy', folder]);
  }
}

/** Fills the disk completely. Returns a function that frees the space. */
export function fillDisk(folder: string): () => void {
  const file = path.join(folder, 'filling');
  for (let bytes = 1024 * 1024; bytes >= 1; bytes /= 2) {
    try {
      while (true) writeFileSync(file, Buffer.alloc(bytes), { flag: 'a' });
    } catch (error) {
      assert.equal((error as NodeJS.ErrnoException).code, 'ENOSPC');
    }
  }
  return () => rmSync(file);
}
