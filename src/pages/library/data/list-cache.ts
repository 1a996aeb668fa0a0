const LIST_CACHE_TTL_MS = 15_000;

/** A list of the main process that is asked for at most every 15 seconds, and never twice at once. */
export class ListCache<Item> {
  private value: Item[] | null = null;
  private expiresAt = 0;
  private pending: Promise<Item[]> | null = null;
  private changeCount = 0;

  constructor(private readonly fetch: (force: boolean) => Promise<Item[]>) {}

  async read(force = false): Promise<Item[]> {
    if (!force && this.value && this.expiresAt > Date.now()) return this.value;
    this.pending ??= this.load(force).finally(() => {
      this.pending = null;
    });
    return this.pending;
  }

  /** Stores a list that the page has changed itself. */
  prime(list: Item[]): void {
    this.value = list;
    this.expiresAt = Date.now() + LIST_CACHE_TTL_MS;
    this.changeCount++;
  }

  private async load(force: boolean): Promise<Item[]> {
    const { changeCount } = this;
    const list = await this.fetch(force);
    // An answer from before the page's own change would undo that change.
    if (changeCount !== this.changeCount) return this.load(force);
    this.prime(list);
    return list;
  }
}
