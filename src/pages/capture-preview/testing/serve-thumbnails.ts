/** Fakes the main process, which serves thumbnails with its own protocol. Returns a function that stops this. */
export function serveThumbnails(picture: string): () => void {
  const serve = () => {
    for (const image of document.querySelectorAll<HTMLImageElement>('img[src^="lumarek-thumb:"]')) image.src = picture;
  };
  const observer = new MutationObserver(serve);
  observer.observe(document, { subtree: true, childList: true, attributeFilter: ['src'] });
  return () => observer.disconnect();
}
