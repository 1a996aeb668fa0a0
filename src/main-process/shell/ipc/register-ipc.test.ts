/*
 * Exercises the gate between pages and the main process with doubles of Electron's windows and
 * ipcMain. Pages get a role, or none, and then send requests and one-way messages; the tests check
 * which of them reach a handler and which error the others get. The last test covers the opposite
 * direction, a message from the main process to the windows.
 */
import { expect, test } from 'vitest';
import type { TrustedWindowRole } from '#contracts/channels/define';
import { BrowserWindow, ipcMain } from '../../testing/electron-double';
import { registerIpc, registerIpcEvent, sendToOtherWindows } from './register-ipc';
import { markTrustedWindow } from './trusted-senders';

const openPage = (role?: TrustedWindowRole) => {
  const window = new BrowserWindow();
  if (role) markTrustedWindow(window as never, role);
  return window.webContents;
};

const subFrame = {};

// Registered once for the whole file, since Electron accepts a single handler per channel. This
// one answers with the number of arguments after the event, hence the 0 below.
registerIpc('show-dock', (_event, ...args) => args.length as never);
registerIpc('auth:get-runtime-config', () => 'sign-in only' as never);
registerIpc('app:get-version', () => 'any role' as never);

test('a request reaches its handler only from the main frame of a page whose role is listed', async () => {
  const call = (page: ReturnType<typeof openPage>, channel: string, frame?: object | null) =>
    ipcMain.request(page, channel, [], frame as object);

  await expect(call(openPage('app'), 'show-dock')).resolves.toBe(0);
  await expect(call(openPage('auth'), 'auth:get-runtime-config')).resolves.toBe('sign-in only');
  await expect(call(openPage('export'), 'app:get-version')).resolves.toBe('any role');
  // Simulates a frame that was closed before the call was handled, for which Electron reports null.
  await expect(call(openPage('app'), 'show-dock', null)).resolves.toBe(0);

  const untrusted = openPage();
  const signIn = openPage('auth');
  const dock = openPage('app');
  const closed = openPage('app');
  // Destroying the page also removes its role, so it is refused as untrusted, like a page that
  // never had one.
  closed.destroy();
  // The checks run in the order trust, role, frame. The first and third rows break several rules
  // at once, and their message shows which check comes first.
  for (const [page, channel, frame, message] of [
    [untrusted, 'show-dock', subFrame, 'IPC call from untrusted sender.'],
    [closed, 'show-dock', undefined, 'IPC call from untrusted sender.'],
    [signIn, 'show-dock', subFrame, 'IPC call from disallowed auth window.'],
    [dock, 'auth:get-runtime-config', undefined, 'IPC call from disallowed app window.'],
    [dock, 'show-dock', subFrame, 'IPC call from non-main frame.'],
  ] as const) {
    await expect(call(page, channel, frame)).rejects.toThrow(message);
  }
});

test('a refused one-way message never reaches its listener', () => {
  const heard: unknown[] = [];
  const stop = registerIpcEvent('area-selection-preview', (_event, rect) => heard.push(rect));
  // The check throws inside the listener itself, so the error surfaces at once and not as a
  // rejected promise.
  expect(() => ipcMain.message(openPage('auth'), 'area-selection-preview', 'refused')).toThrow('disallowed auth');
  ipcMain.message(openPage('app'), 'area-selection-preview', 'first');
  stop();
  ipcMain.message(openPage('app'), 'area-selection-preview', 'late');
  expect(heard).toEqual(['first']);
});

test('whatever a handler throws, its page gets the message alone', async () => {
  registerIpc('minimize-dock', () => {
    throw new TypeError('width must be a number.');
  });
  // String puts the error's class in front of the message. "Error:" and not "TypeError:" shows
  // that the handler's error was replaced by a plain one.
  const failure = await ipcMain.request(openPage('app'), 'minimize-dock').catch(String);
  expect(failure).toBe('Error: width must be a number.');
});

test('an event of a page goes to every window but its own', () => {
  const source = openPage('app');
  const other = openPage('app');
  const gone = openPage('app');
  // A destroyed window must be skipped without an error, or the windows after it would miss the
  // message.
  gone.destroy();
  sendToOtherWindows(source as never, 'area-drawing-active', true);
  expect([source.sent, other.sent, gone.sent]).toEqual([[], [['area-drawing-active', true]], []]);
});
