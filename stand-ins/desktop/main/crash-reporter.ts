import { cpSync, mkdirSync, readdirSync, rmSync, statSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { CrashReport, CrashReporter, CrashReporterStartOptions } from 'electron';
import { runtime } from '../runtime';
import { app } from './app';
import { lifecycle } from './lifecycle';

const COLLECT_TRIES = 40;
const COLLECT_PAUSE_MS = 50;

/** Where the collector keeps the dumps that it doesn't send. */
const keptFolder = () => path.join(app.getPath('crashDumps'), 'completed');

let isStarted = false;

function dumpsIn(folder: string): string[] {
  try {
    return readdirSync(folder).filter((name) => name.endsWith('.dmp'));
  } catch {
    // Nothing has crashed yet.
    return [];
  }
}

/** The browser writes the dump of a lost page beside its own profile, a moment after it tells of the loss. */
async function collectDumps(): Promise<void> {
  const source = runtime().browser.dumpsFolder;
  for (let tries = 0; tries < COLLECT_TRIES && dumpsIn(source).length === 0; tries += 1) await delay(COLLECT_PAUSE_MS);
  mkdirSync(keptFolder(), { recursive: true });
  for (const name of dumpsIn(source)) {
    cpSync(path.join(source, name), path.join(keptFolder(), name), { preserveTimestamps: true });
    rmSync(path.join(source, name));
  }
}

lifecycle.on('pageGone', (_page, { reason }) => {
  if (isStarted && reason !== 'killed') void collectDumps();
});

type CrashReporterPart = Pick<
  CrashReporter,
  'start' | 'getLastCrashReport' | 'getUploadedReports' | 'getUploadToServer' | 'addExtraParameter'
>;

export const crashReporter = {
  start({ uploadToServer = true }: CrashReporterStartOptions): void {
    if (uploadToServer) throw new Error('Crash reports are never sent from here: start with "uploadToServer: false".');
    isStarted = true;
  },
  getLastCrashReport(): CrashReport {
    const reports = dumpsIn(keptFolder()).map((name) => ({
      id: path.parse(name).name,
      date: statSync(path.join(keptFolder(), name)).mtime,
    }));
    const [last] = reports.sort((one, other) => other.date.getTime() - one.date.getTime());
    return last ?? (null as unknown as CrashReport);
  },
  getUploadedReports: (): CrashReport[] => [],
  getUploadToServer: () => false,
  addExtraParameter(): void {},
} satisfies CrashReporterPart;
