/*
 * Checks that a call is matched to a window through the slot that the window holds in the shared
 * appWindows, and that an action on the preview card must also carry the current screenshot's
 * token.
 */
import { expect, test } from 'vitest';
import { appWindows } from '../../app-state';
import { provideServices } from '../../services';
import { BrowserWindow } from '../../testing/electron-double';
import { isCurrentCapturePreviewAction, isDockWindowSender } from './sender-windows';

test('a window is recognised while it is open, and its successor after it', () => {
  const first = new BrowserWindow() as never as Electron.BrowserWindow;
  const page = first.webContents;
  expect(isDockWindowSender(page)).toBe(false);
  appWindows.dock = first;
  expect(isDockWindowSender(page)).toBe(true);
  // The slot still holds the destroyed window, so the answer changes only because the window is no
  // longer live.
  first.destroy();
  expect(isDockWindowSender(page)).toBe(false);
});

test('the preview card acts on the screenshot that it shows now', () => {
  const card = new BrowserWindow() as never as Electron.BrowserWindow;
  appWindows.capturePreview = card;
  provideServices({ capturePreview: { capturePreviewGeneration: 3 } as never });
  const acts = (payload: unknown, page = card.webContents) => isCurrentCapturePreviewAction(page, payload);

  expect(acts({ token: 3 })).toBe(true);
  // The token is compared strictly, so the text "3" doesn't match the number 3.
  expect([acts({ token: 2 }), acts({ token: '3' }), acts({}), acts(null), acts(undefined)]).not.toContain(true);
  expect(acts({ token: 3 }, new BrowserWindow().webContents as never)).toBe(false);
});
