import type { WebContents } from 'electron';

/** Time that a loaded page needs until it can receive messages. */
const PAGE_START_MS = 50;

/** Calls back once the page can receive messages. A message to a loading page would be lost. */
export function oncePageListens(page: WebContents, callback: () => void): void {
  if (page.isLoading()) page.once('did-finish-load', () => setTimeout(callback, PAGE_START_MS));
  else callback();
}
