import type { WebContents } from 'electron';

/** How a page ended: with its window, or without its will, because its process died or it was loaded again. */
export type PageEnd = 'closed' | 'lost';

const lostPages = new WeakSet<WebContents>();

/**
 * To be called before the application closes a window that its user wants to keep. The page then counts as lost, and
 * its work isn't given up.
 */
export const markPageAsLost = (page: WebContents): void => void lostPages.add(page);

/** Calls back once, when the page that runs now is gone. Returns the function that stops waiting for it. */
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
  // Whoever hears of a dead page first may destroy its window, which would then pass for closed.
  page.prependOnceListener('render-process-gone', handleLost);
  page.once('did-navigate', handleLost);
  return stopListening;
}
