import { BrowserWindow, type WebContents } from 'electron';
import type { ShareJobSnapshot } from '#contracts/sharing/share-job';

/** Finds failed shares that no page shows. Only an open share panel of an editor shows a failure. */
export class UnseenFailures {
  private readonly shownJobs = new WeakMap<WebContents, string>();

  constructor(private readonly announce: (title: string, body: string) => void) {}

  /** Sets the share job that a page shows, or null. */
  setShownJob(page: WebContents, jobId: string | null): void {
    if (jobId === null) this.shownJobs.delete(page);
    else this.shownJobs.set(page, jobId);
  }

  handleUpdate({ jobId, stage, title, error }: ShareJobSnapshot): void {
    if (stage !== 'failed') return;
    const window = BrowserWindow.getFocusedWindow();
    if (window && this.shownJobs.get(window.webContents) === jobId) return;
    this.announce('Sharing failed', `${title}: ${error?.message || 'Please try again.'}`);
  }
}
