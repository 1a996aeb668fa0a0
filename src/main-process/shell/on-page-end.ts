import type { WebContents } from 'electron';

/** How a page ended: with its window, or because its process died. */
export type PageEnd = 'closed' | 'lost';

/** Calls back once, when the page is gone. Returns the function that stops waiting for it. */
export function onPageEnd(page: WebContents, callback: (end: PageEnd) => void): () => void {
  const stopListening = () => {
    page.off('destroyed', handleClosed);
    page.off('render-process-gone', handleLost);
  };
  const handle = (end: PageEnd) => () => {
    stopListening();
    callback(end);
  };
  const handleClosed = handle('closed');
  const handleLost = handle('lost');
  page.once('destroyed', handleClosed);
  page.once('render-process-gone', handleLost);
  return stopListening;
}
