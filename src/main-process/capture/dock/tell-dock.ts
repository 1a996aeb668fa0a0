import type { PayloadOf, PushChannelName } from '#contracts/channels';
import { sendToPage } from '../../shell/ipc/register-ipc';
import { getDock } from './dock-state';

/** Pushes to the dock's page, if there is one. */
export function tellDock<Name extends PushChannelName>(channel: Name, ...payload: PayloadOf<Name>): void {
  const dock = getDock();
  if (dock) sendToPage(dock.webContents, channel, ...payload);
}
