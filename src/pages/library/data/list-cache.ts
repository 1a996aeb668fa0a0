const LIST_CACHE_TTL_MS = 15_000;

/** Caches a list of the main process for 15 seconds. Callers share a running request. */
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

  /** Replaces the cached list after the page has changed it. */
  prime(list: Item[]): void {
    this.value = list;
    this.expiresAt = Date.now() + LIST_CACHE_TTL_MS;
    this.changeCount++;
  }

  private async load(force: boolean): Promise<Item[]> {
    const { changeCount } = this;
    const list = await this.fetch(force);
    // Loads the list again if the page has changed it during the request.
    if (changeCount !== this.changeCount) return this.load(force);
    this.prime(list);
    return list;
  }
}
