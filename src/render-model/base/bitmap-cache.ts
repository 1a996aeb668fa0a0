interface CachedBitmap {
  bitmap: ImageBitmap;
  bytes: number;
}

/** A cache for bitmaps with a size limit in bytes. It closes bitmaps that it drops. The latest one always stays. */
export class BitmapCache {
  /** Bitmaps in the order of their last use. */
  readonly #entries = new Map<string, CachedBitmap>();
  readonly #mostBytes: number;
  #bytes = 0;

  constructor(mostBytes: number) {
    this.#mostBytes = mostBytes;
  }

  get(key: string): ImageBitmap | null {
    const entry = this.#entries.get(key);
    if (!entry) return null;
    this.#entries.delete(key);
    this.#entries.set(key, entry);
    return entry.bitmap;
  }

  add(key: string, bitmap: ImageBitmap): void {
    this.#drop(key);
    const bytes = bitmap.width * bitmap.height * 4;
    this.#entries.set(key, { bitmap, bytes });
    this.#bytes += bytes;
    this.trim(1);
  }

  /** Drops the oldest bitmaps until the size limit is met or only `fewest` are left. */
  trim(fewest = 0): void {
    for (const oldest of this.#entries.keys()) {
      if (this.#bytes <= this.#mostBytes || this.#entries.size === fewest) return;
      this.#drop(oldest);
    }
  }

  #drop(key: string): void {
    const entry = this.#entries.get(key);
    if (!entry) return;
    this.#entries.delete(key);
    this.#bytes -= entry.bytes;
    entry.bitmap.close();
  }
}
