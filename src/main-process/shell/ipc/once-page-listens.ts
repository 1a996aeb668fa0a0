import type { WebContents } from 'electron';

/** Between the end of loading and the page's first subscription. */
const PAGE_START_MS = 50;

/** Whatever is pushed to a page that still loads is lost: it has nobody there who would hear it. */
export function oncePageListens(page: WebContents, callback: () => void): void {
  if (page.isLoading()) page.once('did-finish-load', () => setTimeout(callback, PAGE_START_MS));
  else callback();
}
