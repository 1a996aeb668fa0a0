import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { app, BrowserWindow, ipcMain } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { receipts } from '../receipts';
import { registerReceiptRequests } from './receipt-requests';

test('an exported video opens in an editor, and a GIF leaves the open one alone', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const folder = temporaryFolder();
  app.paths.userData = folder;
  // The user keeps the editor that is open.
  const editFinishedFile = vi.fn(async () => false);
  providePartialServices({ receipts, editorWindows: { editFinishedFile }, shell: { ensureDockIcon: () => {} } });
  registerReceiptRequests();
  const page = new BrowserWindow();
  markTrustedWindow(page as never, 'app');

  async function edit(name: string) {
    const filePath = path.join(folder, name);
    writeFileSync(filePath, name);
    const times = { createdAtIso: new Date().toISOString(), durationMs: 1000 };
    receipts.add({ id: name, kind: 'recording', filePath, thumbnailPath: null, title: name, ...times });
    return ipcMain.request(page.webContents, 'dashboard:edit-receipt', [{ receiptId: name }]);
  }
  expect(await edit('Demo.gif')).toEqual({ ok: false, error: expect.stringContaining('"Demo.gif" is no video.') });
  expect(await edit('Demo.mp4')).toEqual({ ok: false, cancelled: true });
  expect(editFinishedFile).toHaveBeenCalledExactlyOnceWith(path.join(folder, 'Demo.mp4'), 'recording');
});
