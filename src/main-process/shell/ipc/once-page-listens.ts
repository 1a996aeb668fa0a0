import type { WebContents } from 'electron';

/** Between the end of loading and the page's first subscription. */
const PAGE_START_MS = 50;

/** A message that is pushed to a loading page is lost, since the page hasn't subscribed yet. */
export function oncePageListens(page: WebContents, callback: () => void): void {
  if (page.isLoading()) page.once('did-finish-load', () => setTimeout(callback, PAGE_START_MS));
  else callback();
}
