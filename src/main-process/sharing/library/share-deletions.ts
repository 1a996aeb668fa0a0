import type { LibraryResult } from '#contracts/sharing/share-library';

/** The service limits how fast shares are deleted. */
const PAUSE_MS = 2500;

/** Deletes shares one after another, also when the page that has asked for it is closed meanwhile. */
export class ShareDeletions {
  private readonly pending = new Set<Promise<unknown>>();
  /** Ends with the pause after the last deletion. */
  private turn = Promise.resolve();
  private unheardFailures = 0;

  constructor(private readonly announceFailure: (title: string, body: string) => void) {}

  /** `isHeard` tells whether a page still waits for the answer. */
  async add<Data>(remove: () => Promise<LibraryResult<Data>>, isHeard: () => boolean): Promise<LibraryResult<Data>> {
    const deletion = this.turn.then(remove);
    const pause = () => new Promise<void>((resolve) => setTimeout(resolve, PAUSE_MS));
    this.turn = deletion.then(pause, pause);
    this.pending.add(deletion);
    try {
      const result = await deletion;
      if (!result.ok && !isHeard()) this.unheardFailures++;
      return result;
    } finally {
      this.pending.delete(deletion);
      if (this.pending.size === 0) this.announceUnheardFailures();
    }
  }

  /** Null when nothing is left to delete. */
  untilDone = (): Promise<unknown> | null => (this.pending.size > 0 ? Promise.allSettled(this.pending) : null);

  /** One message for all: somebody who has deleted many links offline would get as many. */
  private announceUnheardFailures(): void {
    const count = this.unheardFailures;
    this.unheardFailures = 0;
    if (count === 0) return;
    const links = count === 1 ? 'a shared link' : `${count} shared links`;
    this.announceFailure(`Couldn’t delete ${links}`, 'Open the library and delete what is still listed under Shares.');
  }
}
