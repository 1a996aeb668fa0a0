import { readdir, readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import { app, crashReporter } from 'electron';

const MAX_MINIDUMP_INPUT_BYTES = 12 * 1024 * 1024;
const DUMP_TIME_TOLERANCE_MS = 5 * 60 * 1000;

export type CrashDump =
  | { included: true; base64: string }
  | {
      included: false;
      omittedReason: 'not-found' | 'not-matching' | 'dump-budget' | 'unreadable' | 'package-budget';
    };

/** The dump that the platform wrote for its last crash, if it is small enough to send around. */
export async function readLastCrashDump(): Promise<CrashDump> {
  const lastCrash = crashReporter.getLastCrashReport();
  if (!lastCrash?.id) return { included: false, omittedReason: 'not-found' };

  const newest = (await findDumps(lastCrash.id)).sort((a, b) => b.mtimeMs - a.mtimeMs)[0];
  if (!newest) return { included: false, omittedReason: 'not-found' };
  if (Math.abs(newest.mtimeMs - lastCrash.date.getTime()) > DUMP_TIME_TOLERANCE_MS) {
    return { included: false, omittedReason: 'not-matching' };
  }
  if (newest.size > MAX_MINIDUMP_INPUT_BYTES) return { included: false, omittedReason: 'dump-budget' };
  try {
    return { included: true, base64: await readFile(newest.filePath, 'base64') };
  } catch {
    return { included: false, omittedReason: 'unreadable' };
  }
}

async function findDumps(crashId: string): Promise<{ filePath: string; size: number; mtimeMs: number }[]> {
  const dumps = [];
  for (const subfolder of ['', 'pending', 'completed']) {
    const folder = path.join(app.getPath('crashDumps'), subfolder);
    const names = await readdir(folder).catch(() => []);
    for (const name of names.filter((name) => name.endsWith('.dmp') && name.includes(crashId))) {
      const filePath = path.join(folder, name);
      const file = await stat(filePath).catch(() => null);
      if (file?.isFile()) dumps.push({ filePath, size: file.size, mtimeMs: file.mtimeMs });
    }
  }
  return dumps;
}
