/*
 * Stores thumbnails in one folder per account, with a folder per share and a file per version
 * inside it. Writing a version removes the share's other versions and then evicts the files used
 * longest ago until the account is within its limits. Reading renews a file's time, which is the
 * order that eviction relies on. `initialize` also clears out idle, damaged and partial files.
 * Nothing is held in memory, so each operation looks at the disk again.
 */
import { createHash, randomUUID } from 'node:crypto';
import { lstat, mkdir, readdir, readFile, rename, rm, utimes, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { ShareSummary, ShareThumbnailCacheInfo } from '#contracts/sharing/share-library';
import { MAX_SHARE_THUMBNAIL_BYTES } from '#contracts/sharing/share-service';

/**
 * Part of the folder path, so raising it makes the cache start with an empty folder.
 */
const SHARE_THUMBNAIL_CACHE_VERSION = 1;
const SHARE_THUMBNAIL_CACHE_LIMIT_BYTES = 100 * 1024 * 1024;
const SHARE_THUMBNAIL_CACHE_LIMIT_FILES = 500;
const SHARE_THUMBNAIL_CACHE_MAX_IDLE_MS = 30 * 24 * 60 * 60 * 1000;

interface CachedThumbnailFile {
  filePath: string;
  size: number;
  usedAtMs: number;
}

/** Whether an id can be used as a file name. Ids come from the service, and shares with other ids aren't cached. */
const isSafeId = (id: string) => /^[a-zA-Z0-9-]+$/.test(id);

/**
 * Compares only the markers at both ends and doesn't decode the picture, which is enough to notice
 * a file that was cut off. In the shortest accepted content, FF D8 FF D9, the third byte belongs
 * to both markers.
 */
const isJpeg = (bytes: Uint8Array) =>
  bytes.length >= 4 &&
  bytes.length <= MAX_SHARE_THUMBNAIL_BYTES &&
  [bytes[0], bytes[1], bytes[2], bytes.at(-2), bytes.at(-1)].join() === [0xff, 0xd8, 0xff, 0xff, 0xd9].join();

const deleteQuietly = (entryPath: string) => rm(entryPath, { recursive: true, force: true }).catch(() => {});

/**
 * Returns full paths. A folder that is missing, or a path that is a file, gives an empty list.
 */
const listEntries = async (folder: string) =>
  (await readdir(folder).catch(() => [])).map((name) => path.join(folder, name));

/** Reads a complete JPEG within the size limit, or returns null. */
async function readJpeg(filePath: string): Promise<Buffer | null> {
  // `lstat` doesn't follow symbolic links, so a link is not taken for a picture. Checking the size
  // first avoids loading a file that is too large.
  const stats = await lstat(filePath).catch(() => null);
  if (!stats?.isFile() || stats.size > MAX_SHARE_THUMBNAIL_BYTES) return null;
  const bytes = await readFile(filePath).catch(() => null);
  return bytes && isJpeg(bytes) ? bytes : null;
}

const totalSize = (files: CachedThumbnailFile[]) => files.reduce((sum, { size }) => sum + size, 0);

/**
 * Caches the thumbnails of each account's shares on disk, so that the library shows them at once and offline. A file's
 * modification time is its last use. Disk errors are ignored.
 */
export class ShareThumbnailCache {
  constructor(private readonly getRootDirectory: () => string) {}

  async initialize(userId: string): Promise<void> {
    await mkdir(this.accountFolder(userId), { recursive: true });
    await this.sweep(userId);
  }

  async get(userId: string, shareId: string, versionId: string): Promise<Buffer | null> {
    if (!isSafeId(shareId) || !isSafeId(versionId)) return null;
    const filePath = path.join(this.accountFolder(userId), shareId, `${versionId}.jpg`);
    const bytes = await readJpeg(filePath);
    // Renews the last use on a hit. Otherwise the file is missing or unusable, and deleting it
    // makes room for a new copy.
    if (bytes) await utimes(filePath, new Date(), new Date()).catch(() => {});
    else await deleteQuietly(filePath);
    return bytes;
  }

  /** Stores the thumbnail of a version and removes those of other versions. Returns true if it was stored. */
  async put(userId: string, shareId: string, versionId: string, bytes: Uint8Array): Promise<boolean> {
    if (!isSafeId(shareId) || !isSafeId(versionId) || !isJpeg(bytes)) return false;
    const folder = path.join(this.accountFolder(userId), shareId);
    // The random part keeps two simultaneous writes of the same version from sharing a partial
    // file.
    const partialPath = path.join(folder, `.${versionId}.${randomUUID()}.partial`);
    try {
      await mkdir(folder, { recursive: true });
      await writeFile(partialPath, bytes, { flag: 'wx' });
      // The picture gets its final name only when it is completely written, so `get` doesn't find
      // half a file under that name.
      await rename(partialPath, path.join(folder, `${versionId}.jpg`));
    } catch {
      await deleteQuietly(partialPath);
      return false;
    }
    // Older versions go only after the new one is in place; if writing fails, they stay.
    await this.removeOtherVersions(userId, shareId, versionId);
    await this.evict(userId);
    return true;
  }

  async putFile(userId: string, shareId: string, versionId: string, sourcePath: string): Promise<boolean> {
    const bytes = await readJpeg(sourcePath);
    return bytes !== null && this.put(userId, shareId, versionId, bytes);
  }

  async removeShare(userId: string, shareId: string): Promise<void> {
    // The check matters because the deletion is recursive: with '..' as the id, it would remove
    // the folders of all accounts.
    if (isSafeId(shareId)) await deleteQuietly(path.join(this.accountFolder(userId), shareId));
  }

  /** Deletes thumbnails of versions that are no longer current. */
  async reconcile(userId: string, shares: Pick<ShareSummary, 'id' | 'currentVersionId'>[]): Promise<void> {
    // Shares that aren't in the list keep their files, so a partial list does no harm.
    await Promise.all(
      shares.map(({ id, currentVersionId }) =>
        currentVersionId ? this.removeOtherVersions(userId, id, currentVersionId) : this.removeShare(userId, id),
      ),
    );
  }

  async clear(userId: string): Promise<void> {
    await deleteQuietly(this.accountFolder(userId));
  }

  async getInfo(userId: string): Promise<ShareThumbnailCacheInfo> {
    const files = await this.listFiles(userId);
    return {
      bytesUsed: totalSize(files),
      byteLimit: SHARE_THUMBNAIL_CACHE_LIMIT_BYTES,
      fileCount: files.length,
      fileLimit: SHARE_THUMBNAIL_CACHE_LIMIT_FILES,
    };
  }

  private accountFolder(userId: string): string {
    // A blank id would give callers without an account a common folder, so it is an error rather
    // than a miss.
    if (!userId.trim()) throw new Error('Share thumbnail cache requires a verified user id.');
    const accountHash = createHash('sha256').update(userId).digest('hex');
    return path.join(
      this.getRootDirectory(),
      'share-thumbnail-cache',
      `v${SHARE_THUMBNAIL_CACHE_VERSION}`,
      accountHash,
    );
  }

  private async removeOtherVersions(userId: string, shareId: string, currentVersionId: string): Promise<void> {
    if (!isSafeId(shareId)) return;
    const entries = await listEntries(path.join(this.accountFolder(userId), shareId));
    // Partial files are left alone, since another `put` may still be writing one.
    const others = entries.filter(
      (entry) => entry.endsWith('.jpg') && path.basename(entry) !== `${currentVersionId}.jpg`,
    );
    await Promise.all(others.map(deleteQuietly));
  }

  private async listShareEntries(userId: string): Promise<string[]> {
    const shareFolders = await listEntries(this.accountFolder(userId));
    return (await Promise.all(shareFolders.map(listEntries))).flat();
  }

  /** Lists the cached files, the least recently used first. */
  private async listFiles(userId: string): Promise<CachedThumbnailFile[]> {
    const describe = async (filePath: string) => {
      const stats = await lstat(filePath).catch(() => null);
      // An empty array stands for a file that vanished or isn't a regular file, and `flat` drops
      // it.
      return stats?.isFile() ? [{ filePath, size: stats.size, usedAtMs: stats.mtimeMs }] : [];
    };
    const pictures = (await this.listShareEntries(userId)).filter((entry) => entry.endsWith('.jpg'));
    return (await Promise.all(pictures.map(describe))).flat().sort((a, b) => a.usedAtMs - b.usedAtMs);
  }

  private async sweep(userId: string): Promise<void> {
    const cutoffMs = Date.now() - SHARE_THUMBNAIL_CACHE_MAX_IDLE_MS;
    // Checks one file at a time, because this runs while the application starts.
    for (const { filePath, usedAtMs } of await this.listFiles(userId)) {
      // Reading the file here, unlike in `get`, doesn't renew its last use.
      if (usedAtMs < cutoffMs || !(await readJpeg(filePath))) await deleteQuietly(filePath);
    }
    // What still has this ending comes from a write that didn't finish. It isn't among
    // `listFiles`, so it needs a pass of its own.
    const partials = (await this.listShareEntries(userId)).filter((entry) => entry.endsWith('.partial'));
    await Promise.all(partials.map(deleteQuietly));
    await this.evict(userId);
  }

  private async evict(userId: string): Promise<void> {
    const files = await this.listFiles(userId);
    let bytes = totalSize(files);
    for (const [index, { filePath, size }] of files.entries()) {
      // `files.length - index` is the number of files still left. With 501 small files, the first
      // is deleted, and at index 1 the remaining 500 are within the limit.
      if (bytes <= SHARE_THUMBNAIL_CACHE_LIMIT_BYTES && files.length - index <= SHARE_THUMBNAIL_CACHE_LIMIT_FILES)
        return;
      await deleteQuietly(filePath);
      bytes -= size;
    }
  }
}
