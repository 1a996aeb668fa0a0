/*
 * Compares the channels handled after `provideAreas` with the contract's two-way channels.
 */
import { expect, test } from 'vitest';
import { type IncomingChannelName, incomingChannels, isOneWay } from '#contracts/channels';
import { provideAreas } from './provide-areas';
import { ipcMain } from './testing/electron-double';

test('every request of a page has its one handler', () => {
  provideAreas();
  const requests = (Object.keys(incomingChannels) as IncomingChannelName[]).filter((name) => !isOneWay(name));
  // Both lists are sorted, so the order of registration doesn't matter, but a missing, surplus or
  // repeated channel fails.
  expect(ipcMain.handledChannels().sort()).toEqual(requests.sort());
});
