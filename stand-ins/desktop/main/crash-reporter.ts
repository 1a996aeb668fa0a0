import { cpSync, mkdirSync, readdirSync, rmSync } from 'node:fs';
import path from 'node:path';
import type { CrashReporter, CrashReporterStartOptions } from 'electron';
import { runtime } from '../runtime';
import { app } from './app';
import { lifecycle } from './lifecycle';

/**
 * Moves the crash dumps to the application's folder. The browser writes them beside its profile before it reports a
 * crash.
 */
function collectDumps(): void {
  const source = runtime().browser.dumpsFolder;
  // Electron's folder for dumps that aren't uploaded.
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
