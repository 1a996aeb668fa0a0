import { BrowserWindow, type IpcMainEvent, type IpcMainInvokeEvent, ipcMain, type WebContents } from 'electron';
import { messageOf } from '#contracts/base/message-of';
import {
  type AnswerOf,
  type EventChannelName,
  type PayloadOf,
  type PushChannelName,
  type RequestChannelName,
  rolesOf,
} from '#contracts/channels';
import { assertTrustedSender } from './trusted-senders';

/** The arguments are whatever the page sent: a handler checks each before it uses it. */
type RequestHandler<Name extends RequestChannelName> = (
  event: IpcMainInvokeEvent,
  ...args: unknown[]
) => AnswerOf<Name> | Promise<AnswerOf<Name>>;

/** Installs the one handler of a request. It runs only for a window whose role the channel table admits. */
export function registerIpc<Name extends RequestChannelName>(channel: Name, handler: RequestHandler<Name>): void {
  ipcMain.handle(channel, async (event, ...args) => {
    try {
      assertTrustedSender(event, rolesOf(channel));
      return await handler(event, ...args);
    } catch (error) {
      // The runtime sends a page the text form of what was thrown; of a plain error, the bridge finds the message in it.
      throw new Error(messageOf(error), { cause: error });
    }
  });
}

/** Listens to a one-way message, under the same check. Returns the function that stops listening. */
export function registerIpcEvent(
  channel: EventChannelName,
  listener: (event: IpcMainEvent, ...args: unknown[]) => void,
): () => void {
  const checked = (event: IpcMainEvent, ...args: unknown[]) => {
    assertTrustedSender(event, rolesOf(channel));
    listener(event, ...args);
  };
  ipcMain.on(channel, checked);
  return () => ipcMain.off(channel, checked);
}

/** Pushes to one page; a page that has gone away is passed over. */
export function sendToPage<Name extends PushChannelName>(
  page: WebContents,
  channel: Name,
  ...payload: PayloadOf<Name>
): void {
  if (!page.isDestroyed()) page.send(channel, ...payload);
}

export function sendToAllWindows<Name extends PushChannelName>(channel: Name, ...payload: PayloadOf<Name>): void {
  sendToOtherWindows(null, channel, ...payload);
}

/** Pushes to every window but the one whose page caused the event. */
export function sendToOtherWindows<Name extends PushChannelName>(
  source: WebContents | null,
  channel: Name,
  ...payload: PayloadOf<Name>
): void {
  for (const window of BrowserWindow.getAllWindows()) {
    if (!window.isDestroyed() && window.webContents !== source) sendToPage(window.webContents, channel, ...payload);
  }
}
