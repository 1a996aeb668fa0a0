import type { WebContents } from 'electron';
import type { ShareJobSnapshot } from '#contracts/sharing/share-job';

/** Finds the failures that no page shows: the job's editor has closed, or the job was resumed after a start. */
export class UnseenFailures {
  private readonly pages = new Map<string, WebContents>();

  constructor(private readonly announce: (title: string, body: string) => void) {}

  /** The page that has started or retried a job shows how it ends. */
  leaveTo(page: WebContents, jobId: string): void {
    this.pages.set(jobId, page);
  }

  handleUpdate({ jobId, stage, title, error }: ShareJobSnapshot): void {
    const page = this.pages.get(jobId);
    if (stage !== 'failed' || (page && !page.isDestroyed())) return;
    this.announce('Sharing failed', `${title}: ${error?.message || 'Please try again.'}`);
  }
}
