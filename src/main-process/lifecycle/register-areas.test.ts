/*
 * Compares the channels declared in the contract with what `registerAreas` leaves in the double of
 * `ipcMain`. A declared channel without a handler fails the test, and so does a handler for an
 * undeclared request channel.
 */
import { expect, test } from 'vitest';
import { type IncomingChannelName, incomingChannels } from '#contracts/channels';
import { ipcMain } from '../testing/electron-double';
import { registerAreas } from './register-areas';

const isOneWay = (name: IncomingChannelName) => 'oneWay' in incomingChannels[name];

test('whatever a page sends reaches one handler', () => {
  registerAreas();
  const names = Object.keys(incomingChannels) as IncomingChannelName[];
  // Anything but one listener counts as unheard, so a message that two areas listen to is reported
  // as well.
  const unheard = names.filter((name) => isOneWay(name) && ipcMain.listenerCount(name) !== 1);
  // Channels that only have a listener while an editor is being asked whether it may close.
  expect(unheard.sort()).toEqual([
    'capture-editor:flush-complete',
    'editor:close-decision',
    'editor:close-request-received',
  ]);
  expect(ipcMain.handledChannels().sort()).toEqual(names.filter((name) => !isOneWay(name)).sort());
});
