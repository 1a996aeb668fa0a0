/*
 * Sends one registered request from different windows and frames to see which calls registerIpc
 * lets through to the handler.
 */
import { expect, test } from 'vitest';
import { BrowserWindow, ipcMain } from '../testing/electron-double';
import { registerIpc } from './register-ipc';
import { markTrustedWindow } from './trusted-senders';

/**
 * Without a role the window stays unmarked, which gives the tests a sender to refuse.
 */
const openWindow = (role?: 'app' | 'auth') => {
  const window = new BrowserWindow();
  if (role) markTrustedWindow(window as never, role);
  return window;
};

registerIpc('app-preferences:get', () => 'answered' as never);

test('only the main frame of a window that was given a role may call', async () => {
  const trusted = openWindow('app').webContents;
  const untrusted = openWindow().webContents;

  await expect(ipcMain.request(trusted, 'app-preferences:get')).resolves.toBe('answered');
  await expect(ipcMain.request(untrusted, 'app-preferences:get')).rejects.toThrow('IPC call from untrusted sender.');
  // The last argument stands in for a frame other than the main one. The window has a role, so the
  // frame alone causes the refusal.
  await expect(ipcMain.request(trusted, 'app-preferences:get', [], {})).rejects.toThrow(
    'IPC call from non-main frame.',
  );
});

test('a page loses its role when it is destroyed', async () => {
  const window = openWindow('app');
  // The role was given beforehand, so the refusal must come from the destruction.
  window.destroy();
  await expect(ipcMain.request(window.webContents, 'app-preferences:get')).rejects.toThrow(
    'IPC call from untrusted sender.',
  );
});
