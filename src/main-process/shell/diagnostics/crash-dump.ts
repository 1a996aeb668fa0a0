import { readdir, readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import { app } from 'electron';

const MAX_MINIDUMP_INPUT_BYTES = 12 * 1024 * 1024;

export type CrashDump =
  | { included: true; base64: string }
  | {
      included: false;
      omittedReason: 'not-found' | 'not-matching' | 'dump-budget' | 'unreadable' | 'package-budget';
    };

/**
 * Returns the dump of a crash since this time, if it is small enough to send. The files are searched, because Electron
 * lists a crash only after uploading it, and our dumps are never uploaded.
 */
export async function readCrashDump(crashedSinceMs: number): Promise<CrashDump> {
  const newest = (await findDumps()).sort((a, b) => b.mtimeMs - a.mtimeMs)[0];
  if (!newest) return { included: false, omittedReason: 'not-found' };
  if (!(newest.mtimeMs >= crashedSinceMs)) return { included: false, omittedReason: 'not-matching' };
  if (newest.size > MAX_MINIDUMP_INPUT_BYTES) return { included: false, omittedReason: 'dump-budget' };
  try {
    return { included: true, base64: await readFile(newest.filePath, 'base64') };
  } catch {
    return { included: false, omittedReason: 'unreadable' };
  }
}

async function findDumps(): Promise<{ filePath: string; size: number; mtimeMs: number }[]> {
  const dumps = [];
  for (const subfolder of ['', 'pending', 'completed']) {
    const folder = path.join(app.getPath('crashDumps'), subfolder);
    const names = await readdir(folder).catch(() => []);
    for (const name of names.filter((name) => name.endsWith('.dmp'))) {
      const filePath = path.join(folder, name);
      const file = await stat(filePath).catch(() => null);
      if (file?.isFile()) dumps.push({ filePath, size: file.size, mtimeMs: file.mtimeMs });
    }
  }
  return dumps;
}
