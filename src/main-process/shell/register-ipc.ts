import { BrowserWindow, type IpcMainEvent, type IpcMainInvokeEvent, ipcMain, type WebContents } from 'electron';
import {
  type AnswerOf,
  type EventChannelName,
  incomingChannels,
  type PayloadOf,
  type PushChannelName,
  type RequestChannelName,
  rolesOf,
} from '#contracts/channels';
import type { IncomingChannel } from '#contracts/channels/define';
import { assertTrustedSender } from './trusted-senders';

/** The arguments are whatever the page sent: a handler checks each before it uses it. */
type RequestHandler<Name extends RequestChannelName> = (
  event: IpcMainInvokeEvent,
  ...args: unknown[]
) => AnswerOf<Name> | Promise<AnswerOf<Name>>;

const answeredRequests = new Set<string>();

/** Installs the one handler of a request. It runs only for a window whose role the channel table admits. */
export function registerIpc<Name extends RequestChannelName>(channel: Name, handler: RequestHandler<Name>): void {
  answeredRequests.add(channel);
  ipcMain.handle(channel, async (event, ...args) => {
    assertTrustedSender(event, rolesOf(channel));
    return handler(event, ...args);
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

/** Makes a request that nothing answers yet fail with a message that names it. */
export function refuseUnansweredRequests(): void {
  for (const [channel, { member, oneWay }] of Object.entries<IncomingChannel>(incomingChannels)) {
    if (oneWay || answeredRequests.has(channel)) continue;
    ipcMain.handle(channel, (event) => {
      assertTrustedSender(event);
      throw new Error(`"${member}" is not available: no service answers "${channel}".`);
    });
  }
}

export function sendToPage<Name extends PushChannelName>(
  page: WebContents,
  channel: Name,
  ...payload: PayloadOf<Name>
): void {
  if (!page.isDestroyed()) page.send(channel, ...payload);
}

export function sendToAllWindows<Name extends PushChannelName>(channel: Name, ...payload: PayloadOf<Name>): void {
  for (const window of BrowserWindow.getAllWindows()) {
    if (!window.isDestroyed()) sendToPage(window.webContents, channel, ...payload);
  }
}
