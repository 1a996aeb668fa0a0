/*
 * Downloads share thumbnails and hands out object URLs that several users of one picture can
 * share. A reference count tells which entries are in use, and the order of the map tells which
 * idle ones to drop first. Each `acquire` needs one matching `release`, or its entry never becomes
 * idle.
 */
import { getPageBridge } from '#page-services/page-bridge';
import { settleLibraryRequest } from '#shared/sharing/share-messages.ts';

const MAX_IDLE_THUMBNAIL_URLS = 24;

/** Delays before each retry, by error code. Other errors aren't retried. */
const RETRY_DELAYS_MS: Partial<Record<string, number[]>> = { NETWORK_ERROR: [500, 2000], RATE_LIMITED: [60_000] };

interface ShareThumbnailUrlEntry {
  url: string | null;
  request: Promise<string | null>;
  references: number;
}

async function download(shareId: string, versionId: string): Promise<Blob | null> {
  for (let attempt = 0; ; attempt++) {
    const result = await settleLibraryRequest(getPageBridge().libraryGetThumbnail(shareId, versionId));
    if (result.ok) return new Blob([result.data.data as Uint8Array<ArrayBuffer>], { type: result.data.contentType });
    // The attempt number picks the delay. An unlisted error, or an attempt past the end of its
    // list, gives undefined and ends the loop.
    const delayMs = RETRY_DELAYS_MS[result.error.code]?.[attempt];
    if (delayMs === undefined) return null;
    await new Promise((resolve) => setTimeout(resolve, delayMs));
  }
}

/** Caches object URLs for the thumbnails of visible shares, and some that were visible before. */
export class ShareThumbnails {
  /** Cached thumbnails, least recently used first. */
  private readonly entries = new Map<string, ShareThumbnailUrlEntry>();

  /** Returns the URL of a thumbnail. The URL is valid until `release` is called. */
  acquire(shareId: string, versionId: string): { url: Promise<string | null>; release: () => void } {
    const key = `${shareId}:${versionId}`;
    // `load` doesn't add the entry to the map. `touch` does so below, before the download can
    // finish, so `keep` finds it there.
    const entry = this.entries.get(key) ?? this.load(key, download(shareId, versionId));
    entry.references++;
    this.touch(key, entry);
    const release = () => {
      entry.references--;
      // A removed entry must not return to the map, where it would offer a revoked URL or displace
      // a newer entry.
      if (this.entries.get(key) === entry) this.touch(key, entry);
    };
    return { url: entry.request, release };
  }

  clear(): void {
    for (const key of [...this.entries.keys()]) this.remove(key);
  }

  private load(key: string, picture: Promise<Blob | null>): ShareThumbnailUrlEntry {
    const keep = (blob: Blob | null) => {
      // The entry was removed during the download. Creating a URL now would leave nothing to
      // revoke it.
      if (this.entries.get(key) !== entry) return null;
      if (blob) {
        entry.url = URL.createObjectURL(blob);
        this.touch(key, entry);
      } else {
        this.remove(key);
      }
      return entry.url;
    };
    const entry: ShareThumbnailUrlEntry = { url: null, references: 0, request: picture.then(keep) };
    return entry;
  }

  private touch(key: string, entry: ShareThumbnailUrlEntry): void {
    this.entries.delete(key);
    this.entries.set(key, entry);
    // Entries that are still downloading don't count as idle, even if they have been released.
    const idle = [...this.entries].filter(([, { url, references }]) => url !== null && references === 0);
    // With 26 idle entries, the slice holds the two least recently used. With 24 or fewer, it is
    // empty.
    for (const [idleKey] of idle.slice(0, -MAX_IDLE_THUMBNAIL_URLS)) this.remove(idleKey);
  }

  private remove(key: string): void {
    const url = this.entries.get(key)?.url;
    if (url) URL.revokeObjectURL(url);
    this.entries.delete(key);
  }
}
