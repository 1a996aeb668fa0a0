/*
 * The test follows three pages as they register, close and reload, and checks which of them is
 * told to refresh the tokens. The pages and their order are kept in the module, so every step
 * builds on the one before.
 */
import { expect, test } from 'vitest';
import { markTrustedWindow } from '../shell/ipc/trusted-senders';
import { BrowserWindow, ipcMain } from '../testing/electron-double';
import { registerRefreshOwner } from './refresh-owner';

registerRefreshOwner();

function openPage() {
  const window = new BrowserWindow();
  markTrustedWindow(window as never, 'app');
  const page = window.webContents;
  return {
    page,
    register: () => ipcMain.request(page, 'auth:refresh-register'),
    /** Returns the events that were sent to the page since the last call. */
    events: () => page.sent.splice(0).map(([, isOwner]) => isOwner),
  };
}

test('the page that registered last refreshes the tokens, and after it the oldest', async () => {
  const [first, second, third] = [openPage(), openPage(), openPage()];
  expect(await first.register()).toBe(true);
  // Registering again as the owner changes nothing, so only one event is expected.
  await first.register();
  expect(first.events()).toEqual([true]);

  await second.register();
  await third.register();
  // The second page gained the role and then lost it to the third.
  expect([first.events(), second.events(), third.events()]).toEqual([[false], [true, false], [true]]);

  third.page.destroy();
  expect([first.events(), second.events()]).toEqual([[true], []]);
  // The second page is already known, so registering only moves the role to it, and the first is
  // told to stop.
  await second.register();
  expect([first.events(), second.events()]).toEqual([[false], [true]]);

  // Simulates a reload, after which the page must register its client again.
  second.page.emit('did-navigate');
  expect([first.events(), second.events()]).toEqual([[true], []]);
  await second.register();
  expect([first.events(), second.events()]).toEqual([[false], [true]]);
});
