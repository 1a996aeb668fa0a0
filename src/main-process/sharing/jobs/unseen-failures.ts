import { BrowserWindow, type WebContents } from 'electron';
import type { ShareJobSnapshot } from '#contracts/sharing/share-job';

/** Finds the failures that nobody sees: only an editor's open share panel shows them, for the one job that it follows. */
export class UnseenFailures {
  private readonly shownJobs = new WeakMap<WebContents, string>();

  constructor(private readonly announce: (title: string, body: string) => void) {}

  /** Null when the page shows no job any more. */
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
