import { UNREACHABLE_MESSAGE } from '#contracts/base/unreachable-message';
import type { LibraryResult } from '#contracts/sharing/share-library';

/** Number of consecutive changes without an answer after which the share service counts as unavailable. */
const UNANSWERED_LIMIT = 2;

const SERVICE_AWAY = { ok: false, error: { code: 'NETWORK_ERROR', message: UNREACHABLE_MESSAGE } } as const;

/**
 * Sends changes of shares one after another, even if the page that requested them is closed. Two changes at the same
 * time could reach the service in the wrong order, and a share that was made private again would stay public.
 */
export class ShareChanges {
  private readonly pending = new Set<Promise<unknown>>();
  /** Settles after the last change and the pause that follows it. */
  private turn = Promise.resolve();
  private unheardFailures = 0;
  private unansweredCount = 0;
  private isQuitWaiting = false;

  /** `announceFailures` is called with the number of changes that have failed without a page to show it. */
  constructor(
    private readonly announceFailures: (count: number) => void,
    private readonly pauseMs = 0,
  ) {}

  /** Adds a change to the queue. `isHeard` returns whether a page still waits for the answer. */
  async add<Data>(send: () => Promise<LibraryResult<Data>>, isHeard: () => boolean): Promise<LibraryResult<Data>> {
    const change = this.turn.then(() => (this.isGivenUp ? SERVICE_AWAY : this.count(send())));
    const pause = () => new Promise<void>((resolve) => setTimeout(resolve, this.isGivenUp ? 0 : this.pauseMs));
    this.turn = change.then(pause, pause);
    this.pending.add(change);
    try {
      const result = await change;
      if (!result.ok && !isHeard()) this.unheardFailures++;
      return result;
    } finally {
      this.pending.delete(change);
      if (this.pending.size === 0) {
        this.isQuitWaiting = false;
        this.announceUnheardFailures();
      }
    }
  }

  /** Returns a promise for the end of all changes, or null if there are none. Used when quitting. */
  untilDone = (): Promise<unknown> | null => {
    if (this.pending.size === 0) return null;
    this.isQuitWaiting = true;
    return Promise.allSettled(this.pending);
  };

  /**
   * Whether to stop sending changes while the application quits. Each call may take half a minute to fail, and
   * nobody sees why the application doesn't end.
   */
  private get isGivenUp(): boolean {
    return this.isQuitWaiting && this.unansweredCount >= UNANSWERED_LIMIT;
  }

  private async count<Data>(change: Promise<LibraryResult<Data>>): Promise<LibraryResult<Data>> {
    const result = await change;
    const isUnanswered = !result.ok && result.error.code === SERVICE_AWAY.error.code;
    this.unansweredCount = isUnanswered ? this.unansweredCount + 1 : 0;
    return result;
  }

  /** Announces all failures at once, since there may be many after deleting links offline. */
  private announceUnheardFailures(): void {
    const count = this.unheardFailures;
    this.unheardFailures = 0;
    if (count > 0) this.announceFailures(count);
  }
}
