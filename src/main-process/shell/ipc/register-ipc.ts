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

/** Handles a request. The arguments come from a page and must be checked before use. */
type RequestHandler<Name extends RequestChannelName> = (
  event: IpcMainInvokeEvent,
  ...args: unknown[]
) => AnswerOf<Name> | Promise<AnswerOf<Name>>;

/**
 * Registers the only handler of a request. It is called only for windows whose role is allowed by the channel table.
 */
export function registerIpc<Name extends RequestChannelName>(channel: Name, handler: RequestHandler<Name>): void {
  ipcMain.handle(channel, async (event, ...args) => {
    try {
      assertTrustedSender(event, rolesOf(channel));
      return await handler(event, ...args);
    } catch (error) {
      // Creates a plain error, since Electron sends pages the error as text, from which the bridge extracts the
      // message.
      throw new Error(messageOf(error), { cause: error });
    }
  });
}

/** Listens to a one-way message, with the same checks as for requests. Returns a function that stops this. */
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

/** Sends a message to a page. Does nothing if the page is closed. */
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

/** Sends a message to all windows except the one whose page caused it. */
export function sendToOtherWindows<Name extends PushChannelName>(
  source: WebContents | null,
  channel: Name,
  ...payload: PayloadOf<Name>
): void {
  for (const window of BrowserWindow.getAllWindows()) {
    if (!window.isDestroyed() && window.webContents !== source) sendToPage(window.webContents, channel, ...payload);
  }
}
