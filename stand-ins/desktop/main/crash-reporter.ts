import { randomUUID } from 'node:crypto';
import { mkdirSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { CrashReport, CrashReporter, CrashReporterStartOptions } from 'electron';
import { app } from './app';
import { lifecycle } from './lifecycle';

/** Where the real collector keeps the dumps that it doesn't send. */
const dumpsFolder = () => path.join(app.getPath('crashDumps'), 'completed');

let isStarted = false;

/** The browser here writes no dumps, so the record of a lost page is a text under the name of one. */
lifecycle.on('pageGone', (page, { reason, exitCode }) => {
  if (!isStarted || reason === 'clean-exit' || reason === 'killed') return;
  mkdirSync(dumpsFolder(), { recursive: true });
  const record = { reason, exitCode, url: page.getURL(), atMs: Date.now() };
  writeFileSync(path.join(dumpsFolder(), `${randomUUID()}.dmp`), `MDMP${JSON.stringify(record)}\n`);
});

function listDumps(): CrashReport[] {
  let names: string[] = [];
  try {
    names = readdirSync(dumpsFolder()).filter((name) => name.endsWith('.dmp'));
  } catch {
    // Nothing has crashed yet.
  }
  return names
    .map((name) => ({ id: path.parse(name).name, date: statSync(path.join(dumpsFolder(), name)).mtime }))
    .sort((one, other) => other.date.getTime() - one.date.getTime());
}

type CrashReporterPart = Pick<
  CrashReporter,
  'start' | 'getLastCrashReport' | 'getUploadedReports' | 'getUploadToServer' | 'addExtraParameter'
>;

export const crashReporter = {
  start({ uploadToServer = true, submitURL }: CrashReporterStartOptions): void {
    if (uploadToServer) throw new Error(`Crash reports are never sent from here: "${submitURL ?? ''}" gets none.`);
    isStarted = true;
  },
  getLastCrashReport: () => listDumps()[0] ?? (null as unknown as CrashReport),
  getUploadedReports: (): CrashReport[] => [],
  getUploadToServer: () => false,
  addExtraParameter(): void {},
} satisfies CrashReporterPart;
