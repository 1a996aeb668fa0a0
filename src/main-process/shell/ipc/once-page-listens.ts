import type { WebContents } from 'electron';

/** Time that a loaded page needs until it can receive messages. */
const PAGE_START_MS = 50;

/** Callbacks that wait until a page can receive messages, in the order of their calls. */
const waiting = new WeakMap<WebContents, (() => void)[]>();

/**
 * Calls back once the page can receive messages. A message to a loading page would be lost, and one to a page that has
 * just loaded would overtake those that still wait.
 */
export function oncePageListens(page: WebContents, callback: () => void): void {
  const callbacks = waiting.get(page);
  if (callbacks) {
    callbacks.push(callback);
  } else if (page.isLoading()) {
    const queue = [callback];
    waiting.set(page, queue);
    const callAll = () => {
      waiting.delete(page);
      for (const call of queue) call();
    };
    // Not `did-finish-load`, because `isLoading` is also true while only a frame inside the page loads.
    page.once('did-stop-loading', () => setTimeout(callAll, PAGE_START_MS));
  } else {
    callback();
  }
}
