/*
 * Runs operations on the desktop icons one after another, and deletes the launch agent and the
 * flag file.
 */
import { rmSync } from 'node:fs';
import path from 'node:path';
import { app } from 'electron';
import type { DesktopIconService } from '../services';

const LAUNCH_AGENT = 'com.lumarek.restore-desktop-icons.plist';

let lastOperation: Promise<unknown> = Promise.resolve();

const getDesktopIconsFlagPath = () => path.join(app.getPath('userData'), 'desktop-icons-hidden.flag');

export const desktopIcons: DesktopIconService = {
  desktopIconsHidden: false,
  getDesktopIconsFlagPath,
  queueDesktopIconsOp(operation) {
    const result = lastOperation.then(operation);
    // The queue continues after a failed operation, because only this copy of the promise drops
    // the error. The caller still receives it through the result.
    lastOperation = result.catch(() => {});
    return result;
  },
  removeDesktopIconsLaunchAgent() {
    for (const filePath of [
      path.join(app.getPath('home'), 'Library', 'LaunchAgents', LAUNCH_AGENT),
      getDesktopIconsFlagPath(),
    ]) {
      try {
        rmSync(filePath, { force: true });
      } catch {
        // The next start tries again.
      }
    }
  },
};
