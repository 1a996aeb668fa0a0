import { cpSync, mkdirSync, readdirSync, rmSync } from 'node:fs';
import path from 'node:path';
import type { CrashReporter, CrashReporterStartOptions } from 'electron';
import { runtime } from '../runtime';
import { app } from './app';
import { lifecycle } from './lifecycle';

/** The browser has written the dump of a lost page beside its own profile before it tells of the loss. */
function collectDumps(): void {
  const source = runtime().browser.dumpsFolder;
  // Where the collector keeps the dumps that it doesn't send.
  const keptFolder = path.join(app.getPath('crashDumps'), 'completed');
  mkdirSync(keptFolder, { recursive: true });
  for (const name of readdirSync(source).filter((name) => name.endsWith('.dmp'))) {
    cpSync(path.join(source, name), path.join(keptFolder, name), { preserveTimestamps: true });
    rmSync(path.join(source, name));
  }
}

export const crashReporter = {
  start({ uploadToServer = true }: CrashReporterStartOptions): void {
    if (uploadToServer) throw new Error('Crash reports are never sent from here: start with "uploadToServer: false".');
    lifecycle.on('pageGone', (_page, { reason }) => {
      if (reason === 'killed') return;
      try {
        collectDumps();
      } catch (error) {
        console.error('The dump of a lost page could not be kept:', error);
      }
    });
  },
} satisfies Pick<CrashReporter, 'start'>;
