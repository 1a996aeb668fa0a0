import { UNREACHABLE_MESSAGE } from '#contracts/base/unreachable-message';
import type { LibraryResult } from '#contracts/sharing/share-library';

/** Pause between deletions of shares, whose rate the service limits. */
const PAUSE_MS = 2500;
/** Number of consecutive deletions without an answer after which the share service counts as unavailable. */
const UNANSWERED_LIMIT = 2;

const SERVICE_AWAY = { ok: false, error: { code: 'NETWORK_ERROR', message: UNREACHABLE_MESSAGE } } as const;

/** Deletes shares one after another, even if the page that requested it is closed. */
export class ShareDeletions {
  private readonly pending = new Set<Promise<unknown>>();
  /** Settles after the last deletion of a share and the pause that follows it. */
  private turn = Promise.resolve();
  private unheardFailures = 0;
  private unansweredCount = 0;
  private isQuitWaiting = false;

  constructor(private readonly announceFailure: (title: string, body: string) => void) {}

  /** Adds the deletion of a share to the queue. `isHeard` returns whether a page still waits for the answer. */
  async add<Data>(remove: () => Promise<LibraryResult<Data>>, isHeard: () => boolean): Promise<LibraryResult<Data>> {
    const deletion = this.turn.then(() => (this.isGivenUp ? SERVICE_AWAY : this.count(remove())));
    const pause = () => new Promise<void>((resolve) => setTimeout(resolve, this.isGivenUp ? 0 : PAUSE_MS));
    this.turn = deletion.then(pause, pause);
    this.pending.add(deletion);
    try {
      const result = await deletion;
      if (!result.ok && !isHeard()) this.unheardFailures++;
      return result;
    } finally {
      this.pending.delete(deletion);
      if (this.pending.size === 0) {
        this.isQuitWaiting = false;
        this.announceUnheardFailures();
      }
    }
  }

  /** Returns a promise for the end of all deletions, or null if there are none. Used when quitting. */
  untilDone = (): Promise<unknown> | null => {
    if (this.pending.size === 0) return null;
    this.isQuitWaiting = true;
    return Promise.allSettled(this.pending);
  };

  /**
   * Whether to stop trying to delete shares while the application quits. Each call may take half a minute to fail, and
   * nobody sees why the application doesn't end.
   */
  private get isGivenUp(): boolean {
    return this.isQuitWaiting && this.unansweredCount >= UNANSWERED_LIMIT;
  }

  private async count<Data>(removal: Promise<LibraryResult<Data>>): Promise<LibraryResult<Data>> {
    const result = await removal;
    const isUnanswered = !result.ok && result.error.code === SERVICE_AWAY.error.code;
    this.unansweredCount = isUnanswered ? this.unansweredCount + 1 : 0;
    return result;
  }

  /**
   * Shows a single notification for all deletions that have failed, since there may be many after deleting links
   * offline.
   */
  private announceUnheardFailures(): void {
    const count = this.unheardFailures;
    this.unheardFailures = 0;
    if (count === 0) return;
    const links = count === 1 ? 'a shared link' : `${count} shared links`;
    this.announceFailure(`Couldn’t delete ${links}`, 'Open the library and delete what is still listed under Shares.');
  }
}
