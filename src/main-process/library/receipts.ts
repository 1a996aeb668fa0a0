import { realpathSync } from 'node:fs';
import { rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { app } from 'electron';
import { isOneOf } from '#contracts/base/is-one-of';
import { isJsonObject } from '#contracts/base/json';
import { EDITOR_KINDS } from '#contracts/editing/editor-launch';
import type { DashboardReceipt } from '#contracts/library/dashboard';
import { getSidecarPath } from '../editing/capture-manifests';
import { services } from '../services';
import type { ReceiptService } from '../services/library';
import { getReceiptThumbnailDir } from '../shell/files/managed-folders';
import { assertPathWithinRoot } from '../shell/files/managed-paths';
import { sendToAllWindows } from '../shell/ipc/register-ipc';
import { JsonListFile } from './json-list-file';
import { pinnedItems } from './pinned-items';
import { findPresence, type Presence } from './presence';

/**
 * Number of screenshots and of exports to keep. Missing files are counted separately, so that they don't push out those
 * that exist.
 */
const MAX_PER_KIND = 500;
/** The list is checked at every hundredth new item, because that may wake a sleeping disk. */
const ITEMS_PER_CHECK = 100;
/** How long the user can put a missing screenshot back to find its edits again, counted from the last edit. */
const EDITS_KEPT_MS = 30 * 24 * 60 * 60 * 1000;

const isText = (value: unknown) => typeof value === 'string';

function isReceipt(value: unknown): value is DashboardReceipt {
  if (!isJsonObject(value)) return false;
  const { id, kind, filePath, thumbnailPath, durationMs, title, createdAtIso } = value;
  return (
    [id, filePath, title, createdAtIso].every(isText) &&
    isOneOf(EDITOR_KINDS, kind) &&
    (thumbnailPath === null || isText(thumbnailPath)) &&
    (durationMs === undefined || durationMs === null || typeof durationMs === 'number')
  );
}

function resolveRealPath(filePath: string): string {
  try {
    return realpathSync.native(filePath);
  } catch {
    return filePath;
  }
}

const nameOf = (filePath: string) => path.basename(filePath).normalize().toLowerCase();

/**
 * Returns a function that tests whether an item in the list of recent files is this file. Only items with the same file
 * name are compared on disk, because each may be on a slow network drive.
 */
function isOfFile(filePath: string): (receipt: DashboardReceipt) => boolean {
  return (receipt) =>
    receipt.filePath === filePath ||
    (nameOf(receipt.filePath) === nameOf(filePath) && resolveRealPath(receipt.filePath) === resolveRealPath(filePath));
}

/** The file with the list of recent files, the newest first. */
const file = new JsonListFile({
  getFilePath: () => path.join(app.getPath('userData'), 'receipts.json'),
  isItem: isReceipt,
  readFailure: '[receipts-store] failed to read receipts:',
});

/**
 * Deletes thumbnails of files that are no longer in the list of recent ones. A screenshot is its own thumbnail, so it
 * is kept.
 */
async function removeEvictedReceiptThumbnails(evicted: readonly DashboardReceipt[]): Promise<void> {
  const folder = getReceiptThumbnailDir();
  for (const { thumbnailPath, filePath } of evicted) {
    if (thumbnailPath === null || thumbnailPath === filePath) continue;
    try {
      await rm(await assertPathWithinRoot(thumbnailPath, folder, 'thumbnailPath'), { force: true });
    } catch (error) {
      console.error('[receipts] failed to remove evicted thumbnail:', error);
    }
  }
}

/** Changes an item in the list of recent files. Returns null if none matches. */
function update(
  isWanted: (receipt: DashboardReceipt) => boolean,
  change: (receipt: DashboardReceipt) => Partial<DashboardReceipt>,
): DashboardReceipt | null {
  const found = file.items.find(isWanted);
  if (!found) return null;
  const changed = { ...found, ...change(found) };
  file.replace(file.items.map((receipt) => (receipt === found ? changed : receipt)));
  return changed;
}

/** Returns when a screenshot was last edited: 0 if it has no stored edits, infinity if they are in use. */
async function findLastEditMs({ filePath }: DashboardReceipt): Promise<number> {
  const editsPath = getSidecarPath(filePath);
  const editsName = path.basename(editsPath);
  const isInUse = [...services.editorRecovery.getLeasedPaths()].some((leased) => path.basename(leased) === editsName);
  if (isInUse) return Number.POSITIVE_INFINITY;
  return stat(editsPath).then(
    ({ mtimeMs }) => mtimeMs,
    () => 0,
  );
}

/**
 * Returns the items that can be removed from the list. A missing screenshot with recent edits is kept, because the user
 * may move the file back.
 */
async function findObsolete(presences: ReadonlyMap<DashboardReceipt, Presence>): Promise<DashboardReceipt[]> {
  const counts = new Map<string, number>();
  const areObsolete = await Promise.all(
    [...presences].map(async ([receipt, presence]) => {
      if (presence === 'gone') return Date.now() - (await findLastEditMs(receipt)) >= EDITS_KEPT_MS;
      const group = `${receipt.kind} ${presence}`;
      const count = (counts.get(group) ?? 0) + 1;
      counts.set(group, count);
      return count > MAX_PER_KIND && (await findLastEditMs(receipt)) === 0 && !pinnedItems.isPinned(receipt.id);
    }),
  );
  return [...presences.keys()].filter((_receipt, index) => areObsolete[index]);
}

/** Removes these items from the list, except those that have changed since they were checked. */
function forget(obsolete: readonly DashboardReceipt[]): void {
  const removed = file.items.filter((receipt) => obsolete.includes(receipt));
  if (removed.length === 0) return;
  try {
    file.replace(file.items.filter((receipt) => !removed.includes(receipt)));
    void removeEvictedReceiptThumbnails(removed);
  } catch (error) {
    // Continues with the old list, so that the library opens on a full disk, too.
    console.error('[receipts] failed to remove obsolete items:', error);
  }
}

async function listPresent(): Promise<DashboardReceipt[]> {
  // Tells open libraries to reload the list of recent files.
  const announce = () => {
    const [latest] = file.items;
    if (latest) sendToAllWindows('dashboard:receipt-updated', latest);
  };
  const presences = new Map(
    await Promise.all(
      file.items.map(async (receipt) => [receipt, await findPresence(receipt.filePath, announce)] as const),
    ),
  );
  forget(await findObsolete(presences));
  // Keeps recent items that were added or renamed during the check.
  const present = file.items.filter((receipt) => (presences.get(receipt) ?? 'present') === 'present');
  return present.toSorted((one, other) => other.createdAtIso.localeCompare(one.createdAtIso));
}

export const receipts: ReceiptService = {
  list: listPresent,
  listAll: () => file.items,
  hasLostItems: () => file.hasLostItems,
  find: (id) => file.items.find((receipt) => receipt.id === id) ?? null,
  ownsFile: (absolutePath) =>
    file.items.some(({ filePath, thumbnailPath }) => filePath === absolutePath || thumbnailPath === absolutePath),
  add(receipt) {
    // Removes older items of the same file, which an export may have replaced. Deleting either of two items would
    // delete the file.
    const replaced = file.items.filter(isOfFile(receipt.filePath));
    const [older] = replaced;
    // Keeps the older item's id, and with it its pin. The new revision makes the library reload the thumbnail.
    const added = older ? { ...receipt, id: older.id, thumbnailRevision: (older.thumbnailRevision ?? 0) + 1 } : receipt;
    const all = [added, ...file.items.filter((each) => !replaced.includes(each))];
    file.replace(all);
    void removeEvictedReceiptThumbnails(replaced);
    sendToAllWindows('dashboard:receipt-updated', added);
    // Limits the list of a user who never opens the library.
    if (all.length % ITEMS_PER_CHECK === 0) void listPresent();
    return added;
  },
  remove(id) {
    const others = file.items.filter((receipt) => receipt.id !== id);
    if (others.length < file.items.length) file.replace(others);
  },
  rename(id, names) {
    const isRenamed = (receipt: DashboardReceipt) => receipt.id === id;
    // Removes the item of a missing file that had the new name, since it would lead to the renamed file, too.
    const kept = file.items.filter((receipt) => isRenamed(receipt) || receipt.filePath !== names.filePath);
    if (kept.length < file.items.length && kept.some(isRenamed)) file.replace(kept);
    return update(isRenamed, () => names);
  },
  touchThumbnail: (filePath) =>
    update(isOfFile(filePath), ({ thumbnailRevision = 0 }) => ({ thumbnailRevision: thumbnailRevision + 1 })),
};
