import { lstat, readFile, stat, unlink } from 'node:fs/promises';
import path from 'node:path';
import type { DialogResult } from '#contracts/base/action-result';
import { isOneOf } from '#contracts/base/is-one-of';
import { EDITOR_KINDS } from '#contracts/editing/editor-launch';
import type { DashboardReceipt } from '#contracts/library/dashboard';
import { copyFileToClipboard, writePngToClipboard } from '../../copy-to-clipboard';
import { forgetStoredEdits, moveStoredEdits } from '../../editing/capture-manifests';
import { services } from '../../services';
import { assertDashboardReceiptReadPath, isVideoPath } from '../../shell/files/readable-files';
import { assertNonEmptyString, assertReceiptFileTitle } from '../../shell/ipc/argument-validators';
import { registerIpc, sendToAllWindows } from '../../shell/ipc/register-ipc';
import { answerAction } from '../answer-action';
import { assertNotInUse } from '../assert-not-in-use';
import { pinnedItems } from '../pinned-items';
import { findPresence } from '../presence';
import { receipts } from '../receipts';
import { renameWithoutReplacing } from '../rename-without-replacing';
import { getDashboardReceiptMetadata } from './receipt-metadata';

const isPngPath = (filePath: string) => path.extname(filePath).toLowerCase() === '.png';

const readPathOf = (payload: unknown) => assertDashboardReceiptReadPath(Object(payload).filePath, 'filePath');

function findReceipt(payload: unknown): DashboardReceipt {
  const receipt = receipts.find(assertNonEmptyString(Object(payload).receiptId, 'receiptId'));
  if (!receipt) throw new Error('Receipt not found.');
  return receipt;
}

/** Deletes a file of the library. Of a symbolic link, only the link is deleted. */
async function deleteFile(filePath: string): Promise<void> {
  try {
    if (!(await lstat(filePath)).isDirectory()) await unlink(filePath);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
}

async function deleteReceipt({ id, filePath, thumbnailPath }: DashboardReceipt): Promise<void> {
  await assertNotInUse(filePath, 'file');
  if ((await findPresence(filePath)) === 'away') {
    throw new Error(`"${path.basename(filePath)}" can't be reached. If its disk was taken out, connect it first.`);
  }
  await deleteFile(filePath);
  sendToAllWindows('dashboard:file-changed', filePath, null);
  if (thumbnailPath !== null && thumbnailPath !== filePath) await deleteFile(thumbnailPath);
  await forgetStoredEdits(filePath);
  receipts.remove(id);
  pinnedItems.setPinned(id, false);
}

/** Renames a recent item and its file, because the title is the file's name. */
async function renameReceipt(receipt: DashboardReceipt, title: string): Promise<DashboardReceipt> {
  await assertNotInUse(receipt.filePath, 'file');
  const { dir, ext } = path.parse(receipt.filePath);
  const filePath = path.join(dir, title + ext);
  const thumbnailPath = receipt.thumbnailPath === receipt.filePath ? filePath : receipt.thumbnailPath;
  const renamed = { ...receipt, title, filePath, thumbnailPath };
  const note = () => {
    // Adds the recent item again if it is gone. A library that read the list during the rename may have removed it as
    // missing.
    if (!receipts.rename(receipt.id, { title, filePath, thumbnailPath })) receipts.add(renamed);
  };
  if (!(await renameWithoutReplacing(receipt.filePath, filePath, note))) {
    throw new Error('A file with that name already exists.');
  }
  sendToAllWindows('dashboard:file-changed', receipt.filePath, filePath);
  await moveStoredEdits(receipt.filePath, filePath);
  return renamed;
}

async function editReceipt(receipt: DashboardReceipt): Promise<boolean> {
  const filePath = await readPathOf(receipt);
  if (!(await stat(filePath)).isFile()) throw new Error('Receipt path must be a file.');
  if (receipt.kind === 'capture' && !isPngPath(filePath)) throw new Error('Capture receipt must be a PNG file.');
  // Refuses to open a file that no editor can play, such as a GIF.
  if (receipt.kind === 'recording' && !isVideoPath(filePath)) {
    throw new Error(`"${path.basename(filePath)}" is no video. To change it, edit the project that it was made from.`);
  }
  // Opens a screenshot under its original path, because its edits are stored under that, not under the resolved path of
  // a linked folder.
  const openedPath = receipt.kind === 'capture' ? receipt.filePath : filePath;
  const hasOpened = await services.editorWindows.editFinishedFile(openedPath, receipt.kind);
  services.shell.ensureDockIcon('receipt-edited');
  return hasOpened;
}

async function copyScreenshot(filePath: string): Promise<void> {
  if (!isPngPath(filePath)) throw new Error('filePath must be a PNG file.');
  if (!(await stat(filePath)).isFile()) throw new Error('filePath must be a file.');
  writePngToClipboard(await readFile(filePath));
}

async function copyFile(filePath: string): Promise<void> {
  const stats = await stat(filePath);
  if (!stats.isFile() && !stats.isDirectory()) throw new Error('filePath must be a file or directory.');
  await copyFileToClipboard(filePath);
}

const OK = { ok: true } as const;

export function registerReceiptRequests(): void {
  /** Editors that are being opened, by the id of the recent item, so that a second click doesn't open another one. */
  const pendingEdits = new Map<string, Promise<DialogResult>>();

  registerIpc('dashboard:receipts-list', () => receipts.list());
  registerIpc('dashboard:delete-receipt', (_event, payload) =>
    answerAction('delete receipt', async () => {
      await deleteReceipt(findReceipt(payload));
      return OK;
    }),
  );
  registerIpc('dashboard:rename-receipt', (_event, payload) =>
    answerAction('rename receipt', async () => {
      const receipt = findReceipt(payload);
      const title = assertReceiptFileTitle(Object(payload).title, receipt.title, path.extname(receipt.filePath));
      return { ...OK, receipt: await renameReceipt(receipt, title) };
    }),
  );
  registerIpc('dashboard:edit-receipt', (_event, payload) =>
    answerAction('edit receipt', async () => {
      const receipt = findReceipt(payload);
      const edit = async () => ((await editReceipt(receipt)) ? OK : ({ ok: false, cancelled: true } as const));
      const editing = pendingEdits.get(receipt.id) ?? edit().finally(() => pendingEdits.delete(receipt.id));
      pendingEdits.set(receipt.id, editing);
      return editing;
    }),
  );
  registerIpc('dashboard:receipt-metadata', (_event, payload) =>
    answerAction('receipt metadata', async () => {
      const filePath = await readPathOf(payload);
      const { kind } = Object(payload);
      if (!isOneOf(EDITOR_KINDS, kind)) throw new Error('Invalid receipt kind.');
      return { ...OK, metadata: await getDashboardReceiptMetadata(filePath, kind) };
    }),
  );
  registerIpc('dashboard:copy-screenshot', (_event, payload) =>
    answerAction('copy screenshot', async () => {
      await copyScreenshot(await readPathOf(payload));
      return OK;
    }),
  );
  registerIpc('dashboard:copy-file', (_event, payload) =>
    answerAction('copy file', async () => {
      await copyFile(await readPathOf(payload));
      return OK;
    }),
  );
  registerIpc('dashboard:pinned-list', () => pinnedItems.list());
  registerIpc('dashboard:set-pinned', (_event, payload) => {
    const id = assertNonEmptyString(Object(payload).id, 'id');
    const { pinned } = Object(payload);
    if (typeof pinned !== 'boolean') throw new Error('pinned must be a boolean.');
    pinnedItems.setPinned(id, pinned);
    return pinnedItems.list();
  });
}
