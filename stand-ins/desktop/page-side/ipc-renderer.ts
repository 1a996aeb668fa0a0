/*
 * Passes the bridge script's outgoing messages to `MainProcess` and hands messages pushed by the
 * main process to the listeners of their channel. The listener arrays are replaced on a change,
 * never modified, so a delivery in progress keeps going through the array it began with.
 */
import type { MainProcess } from './main-process';

type PushListener = (event: object, ...args: unknown[]) => void;

/** The page's side of `ipcRenderer`, for the bridge script. */
export class IpcRenderer {
  private readonly listeners = new Map<string, PushListener[]>();

  constructor(private readonly mainProcess: MainProcess) {}

  send(channel: string, ...args: unknown[]): void {
    this.mainProcess.post(['send', channel, args]);
  }

  invoke(channel: string, ...args: unknown[]): Promise<unknown> {
    return this.mainProcess.invoke(channel, args);
  }

  on(channel: string, listener: PushListener): this {
    this.listeners.set(channel, [...(this.listeners.get(channel) ?? []), listener]);
    return this;
  }

  addListener(channel: string, listener: PushListener): this {
    return this.on(channel, listener);
  }

  once(channel: string, listener: PushListener): this {
    const once: PushListener = (event, ...args) => {
      // Unregisters before the call, so the listener can't run a second time even if it throws or
      // causes another delivery.
      this.off(channel, once);
      listener(event, ...args);
    };
    return this.on(channel, once);
  }

  off(channel: string, listener: PushListener): this {
    const listeners = this.listeners.get(channel) ?? [];
    // Of equal listeners, the one added last goes: removing `a` from `[a, b, a]` leaves `[a, b]`.
    const place = listeners.lastIndexOf(listener);
    if (place >= 0) this.listeners.set(channel, listeners.toSpliced(place, 1));
    return this;
  }

  removeListener(channel: string, listener: PushListener): this {
    return this.off(channel, listener);
  }

  removeAllListeners(channel?: string): this {
    if (channel === undefined) this.listeners.clear();
    else this.listeners.delete(channel);
    return this;
  }

  /**
   * Calls the listeners. Each gets its own copy of the arguments, so that no listener can change them for the next one.
   */
  deliver(channel: string, args: unknown[], copyArguments: () => unknown[]): void {
    const event = { sender: this, ports: [] };
    for (const [index, listener] of (this.listeners.get(channel) ?? []).entries()) {
      try {
        // The first listener takes the arguments already decoded, so a channel with one listener
        // needs no copy.
        listener(event, ...(index === 0 ? args : copyArguments()));
      } catch (error) {
        // Raises the error as an uncaught one, while the remaining listeners still run.
        reportError(error);
      }
    }
  }
}
