import { EventEmitter } from 'node:events';
import { access, constants } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import type { AutoUpdater, FeedURLOptions } from 'electron';
import { app } from './app';
import { lifecycle } from './lifecycle';
import { BrowserWindow } from './windows/browser-window';

/** Simulated time for unpacking a release and checking its signature. A real system takes longer. */
const PREPARATION_MS = 1500;

/** Replaces the system's updater. It installs nothing and restarts the same application. */
class SystemUpdater
  extends EventEmitter
  implements Pick<AutoUpdater, 'setFeedURL' | 'checkForUpdates' | 'quitAndInstall'>
{
  private feed: FeedURLOptions = { url: '' };
  private isReady = false;
  private isRestartDue = false;

  constructor() {
    super();
    lifecycle.on('windowClosed', () => this.restartWithoutWindows());
  }

  setFeedURL(feed: FeedURLOptions): void {
    this.feed = feed;
  }

  checkForUpdates(): void {
    this.prepareRelease().catch((error) => this.emit('error', error));
  }

  private async prepareRelease(): Promise<void> {
    await access(process.resourcesPath, constants.W_OK);
    const answer = await fetch(this.feed.url, { headers: this.feed.headers ?? {} });
    const { url } = (await answer.json()) as { url: string };
    await (await fetch(url)).arrayBuffer();
    await wait(PREPARATION_MS);
    this.isReady = true;
    this.emit('update-downloaded', {});
  }

  /** Closes all windows, and restarts the application when the last one has closed, however late. */
  quitAndInstall(): void {
    this.emit('before-quit-for-update');
    this.isRestartDue = true;
    const windows = BrowserWindow.getAllWindows();
    for (const window of windows) if (!window.isDestroyed()) window.close();
    if (windows.length === 0) this.restartWithoutWindows();
  }

  private restartWithoutWindows(): void {
    if (!this.isRestartDue || BrowserWindow.getAllWindows().length > 0) return;
    if (!this.isReady) {
      this.emit('error', new Error('No update available, can’t quit and install'));
      return;
    }
    app.relaunch();
    app.quit();
  }
}

export const autoUpdater = new SystemUpdater();
