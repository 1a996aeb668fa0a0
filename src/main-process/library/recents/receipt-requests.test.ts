import { mkdirSync, readdirSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { loadCaptureManifest, sweepCaptureManifestStore } from '../../editing/capture-manifests';
import { getCaptureManifestStore } from '../../shell/files/managed-folders';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, ipcMain } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { receipts } from '../receipts';
import { registerReceiptRequests } from './receipt-requests';

let folder: string;
// Simulates a user who keeps the open editor.
const editFinishedFile = vi.fn(async () => false);
const page = new BrowserWindow();
markTrustedWindow(page as never, 'app');
providePartialServices({
  receipts,
  editorRecovery: { findUseOfPath: async () => null, getLeasedPaths: () => new Set() },
  editorWindows: { editFinishedFile },
  exports: { isBeingExported: () => false },
  shell: { ensureDockIcon: () => {} },
});
registerReceiptRequests();

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  folder = temporaryFolder();
  app.paths.userData = folder;
});

const request = (name: string, payload: object) => ipcMain.request(page.webContents, `dashboard:${name}`, [payload]);

function addReceipt(name: string, kind: 'capture' | 'recording'): string {
  const filePath = path.join(folder, name);
  writeFileSync(filePath, name);
  receipts.add({ id: name, kind, filePath, thumbnailPath: null, title: name, createdAtIso: new Date().toISOString() });
  return filePath;
}

test('the edits of a screenshot stay while it is listed, also under a new name, and go with it', async () => {
  const store = getCaptureManifestStore();
  mkdirSync(store, { recursive: true });
  for (const filePath of [addReceipt('a.png', 'capture'), path.join(folder, 'unlisted.png')]) {
    const { manifestPath } = await loadCaptureManifest(filePath);
    writeFileSync(manifestPath, JSON.stringify({ pngPath: filePath }));
    utimesSync(manifestPath, 1, 1);
  }
  await request('rename-receipt', { receiptId: 'a.png', title: 'b' });
  await sweepCaptureManifestStore();
  expect((await loadCaptureManifest(path.join(folder, 'b.png'))).manifest).toEqual({
    pngPath: path.join(folder, 'a.png'),
  });
  expect(readdirSync(store)).toHaveLength(1);
  expect(await request('delete-receipt', { receiptId: 'a.png' })).toEqual({ ok: true });
  expect(readdirSync(store)).toEqual([]);
});

test('a screenshot without edits gets none of those that its new name has had', async () => {
  mkdirSync(getCaptureManifestStore(), { recursive: true });
  const deletedPath = path.join(folder, 'b.png');
  writeFileSync((await loadCaptureManifest(deletedPath)).manifestPath, '{}');
  addReceipt('a.png', 'capture');
  await request('rename-receipt', { receiptId: 'a.png', title: 'b' });
  expect((await loadCaptureManifest(deletedPath)).manifest).toBeNull();
});

test('a recent keeps its name and its edits where the list can’t be written, as on a full disk', async () => {
  mkdirSync(getCaptureManifestStore(), { recursive: true });
  const filePath = addReceipt('a.png', 'capture');
  writeFileSync((await loadCaptureManifest(filePath)).manifestPath, '{}');
  rmSync(path.join(folder, 'receipts.json'));
  mkdirSync(path.join(folder, 'receipts.json/in the way'), { recursive: true });
  expect(await request('rename-receipt', { receiptId: 'a.png', title: 'b' })).toMatchObject({ ok: false });
  expect(await receipts.list()).toMatchObject([{ id: 'a.png' }]);
  expect((await loadCaptureManifest(filePath)).manifest).toEqual({});
});

test('what lies on a disk that is away can’t be deleted, and stays', async () => {
  mkdirSync(path.join(folder, 'disk'));
  addReceipt('disk/a.png', 'capture');
  renameSync(path.join(folder, 'disk'), path.join(folder, 'taken out'));
  expect(await request('delete-receipt', { receiptId: 'disk/a.png' })).toMatchObject({ ok: false });
  renameSync(path.join(folder, 'taken out'), path.join(folder, 'disk'));
  expect(await receipts.list()).toHaveLength(1);
});

test('an exported video opens in an editor, and a GIF leaves the open one alone', async () => {
  async function edit(name: string) {
    addReceipt(name, 'recording');
    return request('edit-receipt', { receiptId: name });
  }
  expect(await edit('Demo.gif')).toEqual({ ok: false, error: expect.stringContaining('"Demo.gif" is no video.') });
  expect(await edit('Demo.mp4')).toEqual({ ok: false, cancelled: true });
  expect(editFinishedFile).toHaveBeenCalledExactlyOnceWith(path.join(folder, 'Demo.mp4'), 'recording');
});
