import { EventEmitter } from 'node:events';
import { access, constants } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import type { AutoUpdater, FeedURLOptions } from 'electron';
import { app } from './app';
import { lifecycle } from './lifecycle';
import { BrowserWindow } from './windows/browser-window';

/** Unpacking a release and checking its signature take longer than that. */
const PREPARATION_MS = 1500;

/** Restarts the same application in place of a new one: it installs nothing. */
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

  /** A window that stays only delays it: the restart follows whenever the last one closes. */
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
