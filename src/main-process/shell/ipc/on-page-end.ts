import type { WebContents } from 'electron';

/** How a page ended: "closed" with its window, or "lost" because its process crashed or it was reloaded. */
export type PageEnd = 'closed' | 'lost';

const lostPages = new WeakSet<WebContents>();

/** Marks a page as lost. Call this before closing a window whose work must be kept. */
export const markPageAsLost = (page: WebContents): void => void lostPages.add(page);

/** Calls back once when the present page has ended. Returns a function that cancels this. */
export function onPageEnd(page: WebContents, callback: (end: PageEnd) => void): () => void {
  const stopListening = () => {
    page.off('destroyed', handleClosed);
    page.off('render-process-gone', handleLost);
    page.off('did-navigate', handleLost);
  };
  const handle = (end: PageEnd) => () => {
    stopListening();
    callback(lostPages.has(page) ? 'lost' : end);
  };
  const handleClosed = handle('closed');
  const handleLost = handle('lost');
  page.once('destroyed', handleClosed);
  // Adds the listener as the first one, because another one could destroy the window, which would then look closed.
  page.prependOnceListener('render-process-gone', handleLost);
  page.once('did-navigate', handleLost);
  return stopListening;
}
