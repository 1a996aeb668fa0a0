/*
 * Checks the floating camera bubble through the channels of the dock and of the bubble's own page,
 * with doubles for Electron's windows and displays.
 */
import { afterEach, expect, test } from 'vitest';
import { appWindows } from '../../app-state';
import { markTrustedWindow } from '../../shell/ipc/trusted-senders';
import { BrowserWindow, ipcMain, screen } from '../../testing/electron-double';
import { cameraPreview, registerCameraPreview } from './camera-preview';

registerCameraPreview();
const dock = new BrowserWindow();
markTrustedWindow(dock as never, 'app');

const ask = (channel: string, ...args: unknown[]) => ipcMain.request(dock.webContents, channel, args);
const preview = () => appWindows.cameraPreview as unknown as BrowserWindow;
/**
 * The cameras that the bubble's page was told to use, oldest first; null means none.
 */
const devices = () =>
  preview().webContents.sent.flatMap(([channel, device]) => (channel === 'camera-preview-device' ? [device] : []));

// Closing the bubble also clears the chosen camera, so no choice reaches the next test.
afterEach(() => preview()?.destroy());

test('one bubble follows the choice of camera, in the corner of the primary display', async () => {
  await ask('prepare-camera-preview', 'a');
  expect(preview().isVisible()).toBe(false);
  expect(preview().getBounds()).toMatchObject({ x: 1400, y: 800, width: 200, height: 200 });
  const first = preview();
  ipcMain.message(first.webContents, 'camera-preview-ready');
  await ask('show-camera-preview', 'b');
  await ask('hide-camera-preview');
  expect(first.isVisible()).toBe(false);
  ipcMain.message(first.webContents, 'camera-preview-ready');
  await ask('show-camera-preview', 'b');
  expect(preview()).toBe(first);
  expect(first.isVisible()).toBe(true);
  // Opening the bubble sends nothing by itself: 'a' answers the page's first ready message. Then
  // come 'b' from showing, null from hiding, null for the second ready message, and 'b' again.
  expect(devices()).toEqual(['a', 'b', null, null, 'b']);
});

test('only the page of the bubble hears which camera is in use', async () => {
  await ask('show-camera-preview', 'a');
  // The dock is a trusted page, but not the bubble's, so it gets no answer.
  ipcMain.message(dock.webContents, 'camera-preview-ready');
  expect(dock.webContents.sent).toEqual([]);
  await expect(ask('show-camera-preview', 7)).rejects.toThrow('The camera must be named by its id, not by 7.');
});

test('a bubble that is gone comes back where the primary display is now', async () => {
  await ask('hide-camera-preview');
  expect(preview()).toBeNull();
  await ask('show-camera-preview', 'a');
  cameraPreview.closeCameraPreviewWindow();
  expect(preview()).toBeNull();
  screen.displays = [{ id: 1, bounds: { x: -1000, y: 100, width: 1000, height: 700 } }];
  await ask('show-camera-preview', 'a');
  // The corner is at -1000 + 1000 - 200 = -200 and 100 + 700 - 200 = 600.
  expect(preview().getBounds()).toMatchObject({ x: -200, y: 600 });
});
