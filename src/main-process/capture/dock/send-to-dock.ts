import type { PayloadOf, PushChannelName } from '#contracts/channels';
import { sendToPage } from '../../shell/ipc/register-ipc';
import { getDock } from './dock-state';

/** Sends a message to the dock's page if the dock is open. */
export function sendToDock<Name extends PushChannelName>(channel: Name, ...payload: PayloadOf<Name>): void {
  const dock = getDock();
  if (dock) sendToPage(dock.webContents, channel, ...payload);
}
