/*
 * Passes messages from pages to the application. A request goes to the single handler of its
 * channel, and the result or failure returns to the asking document under the same call id.
 * One-way messages are emitted as Node events named after the channel, so they may have many
 * listeners or none.
 */
import { EventEmitter } from 'node:events';
import type { IpcMain, IpcMainEvent, IpcMainInvokeEvent } from 'electron';
import type { PageMessage } from '../bridge/messages';
import type { PageDocument } from '../bridge/page-connection';
import type { WebContents } from './windows/web-contents';

type PageCall = Extract<PageMessage, ['invoke', ...unknown[]]>;
type Handler = (event: IpcMainInvokeEvent, ...args: unknown[]) => unknown;

type IpcMainPart = Pick<IpcMain, 'handle' | 'handleOnce' | 'removeHandler'>;

class IpcMainChannels extends EventEmitter implements IpcMainPart {
  private readonly handlers = new Map<string, Handler>();

  handle(channel: string, handler: Handler): void {
    if (this.handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`);
    if (typeof handler !== 'function')
      throw new TypeError(`Expected handler to be a function, but found '${typeof handler}'`);
    this.handlers.set(channel, handler);
  }

  handleOnce(channel: string, handler: Handler): void {
    this.handle(channel, (event, ...args) => {
      // Removed before the handler runs, so a second request finds no handler even while the first
      // is still pending or after it has failed.
      this.removeHandler(channel);
      return handler(event, ...args);
    });
  }

  removeHandler(channel: string): void {
    this.handlers.delete(channel);
  }

  /** Answers a page's request. An error has the same text as in the real Electron. */
  async answer(sender: WebContents, document: PageDocument, [, callId, channel, args]: PageCall) {
    try {
      const handler = this.handlers.get(channel);
      if (!handler) throw new Error(`No handler registered for '${channel}'`);
      // The await accepts plain values and promises alike, and keeps a rejection inside this try,
      // so that the page gets a failure instead of waiting forever.
      document.send(['answer', callId, await handler(eventOf(sender) as unknown as IpcMainInvokeEvent, ...args)]);
    } catch (error) {
      console.error(`Error occurred in handler for '${channel}':`, error);
      document.send(['failure', callId, `Error invoking remote method '${channel}': ${error}`]);
    }
  }

  deliver(sender: WebContents, channel: string, args: unknown[]): void {
    const reply = (replyChannel: string, ...replyArguments: unknown[]) => sender.send(replyChannel, ...replyArguments);
    this.emit(channel, { ...eventOf(sender), reply } as unknown as IpcMainEvent, ...args);
  }
}

/**
 * A destroyed page has no frame to offer, so `mainFrame` is read only while it exists.
 */
const eventOf = (sender: WebContents) => ({
  type: 'frame',
  sender,
  senderFrame: sender.isDestroyed() ? null : sender.mainFrame,
});

/**
 * Zero lifts Node's limit, above which many listeners on one channel would cause a warning.
 */
export const ipcMain = new IpcMainChannels().setMaxListeners(0);
