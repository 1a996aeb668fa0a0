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
import { findPresence } from './presence';

const MAX_RECEIPTS = 500;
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

/**
 * Whether a screenshot has edits that are in use or still recent. Its item is then kept although the file is missing,
 * because the user may move the file back.
 */
async function hasNeededEdits({ filePath }: DashboardReceipt): Promise<boolean> {
  const editsPath = getSidecarPath(filePath);
  const editsName = path.basename(editsPath);
  if ([...services.editorRecovery.getLeasedPaths()].some((leased) => path.basename(leased) === editsName)) return true;
  const lastEditMs = await stat(editsPath).then(
    ({ mtimeMs }) => mtimeMs,
    () => 0,
  );
  return Date.now() - lastEditMs < EDITS_KEPT_MS;
}

function forget(gone: readonly DashboardReceipt[]): void {
  if (gone.length === 0) return;
  try {
    file.replace(file.items.filter((receipt) => !gone.includes(receipt)));
    void removeEvictedReceiptThumbnails(gone);
  } catch (error) {
    // Continues with the old list, so that the library opens on a full disk, too.
    console.error('[receipts] failed to forget missing files:', error);
  }
}

async function listPresent(): Promise<DashboardReceipt[]> {
  const presences = new Map(
    await Promise.all(
      file.items.map(async (receipt) => {
        // Tells open libraries to reload the list of recent files.
        const announce = () => sendToAllWindows('dashboard:receipt-updated', receipt);
        return [receipt, await findPresence(receipt.filePath, announce)] as const;
      }),
    ),
  );
  const gone = file.items.filter((receipt) => presences.get(receipt) === 'gone');
  const areNeeded = await Promise.all(gone.map(hasNeededEdits));
  forget(gone.filter((_receipt, index) => !areNeeded[index]));
  // Keeps recent items that were added or renamed during the check.
  const present = file.items.filter((receipt) => (presences.get(receipt) ?? 'present') === 'present');
  return present.toSorted((one, other) => other.createdAtIso.localeCompare(one.createdAtIso));
}

export const receipts: ReceiptService = {
  list: listPresent,
  listAll: () => file.items,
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
    file.replace(all.slice(0, MAX_RECEIPTS));
    void removeEvictedReceiptThumbnails([...replaced, ...all.slice(MAX_RECEIPTS)]);
    sendToAllWindows('dashboard:receipt-updated', added);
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
