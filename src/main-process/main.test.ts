import { beforeEach, expect, test, vi } from 'vitest';

let electron: typeof import('./testing/electron-double');

beforeEach(async () => {
  vi.resetModules();
  electron = await import('./testing/electron-double');
});

test('a second launch hands over and leaves before it has a service or a listener', async () => {
  const { app, ipcMain } = electron;
  app.hasSingleInstanceLock = false;
  const uncaughtBefore = process.listenerCount('uncaughtException');
  await import('./main');
  expect(app.asked).toEqual([['requestSingleInstanceLock'], ['exit', 0]]);
  expect(app.eventNames()).toEqual([]);
  expect(ipcMain.handledChannels()).toEqual([]);
  expect(process.listenerCount('uncaughtException')).toBe(uncaughtBefore);
});
