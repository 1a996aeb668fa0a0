/** Stands in for the main process, which serves thumbnails under an address of its own. Gives the function that ends it. */
export function serveThumbnails(picture: string): () => void {
  const serve = () => {
    for (const image of document.querySelectorAll<HTMLImageElement>('img[src^="lumarek-thumb:"]')) image.src = picture;
  };
  const observer = new MutationObserver(serve);
  observer.observe(document, { subtree: true, childList: true, attributeFilter: ['src'] });
  return () => observer.disconnect();
}
