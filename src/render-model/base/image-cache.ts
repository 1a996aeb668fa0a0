type CacheEntry =
  { state: 'loading'; waiting: Set<() => void> } | { state: 'loaded'; image: HTMLImageElement } | { state: 'failed' };

const entries = new Map<string, CacheEntry>();

const startLoading = (src: string): CacheEntry => {
  const waiting = new Set<() => void>();
  const entry: CacheEntry = { state: 'loading', waiting };
  const image = new Image();
  // Loads the image with CORS. Otherwise, a local file would make the canvas unreadable, since it has another origin.
  image.crossOrigin = 'anonymous';
  image.onload = () => {
    entries.set(src, { state: 'loaded', image });
    for (const callback of waiting) callback();
  };
  image.onerror = () => entries.set(src, { state: 'failed' });
  image.src = src;
  return entry;
};

/**
 * Returns the loaded picture of a URL, or null if it isn't loaded yet. `onLoad` is then called once. A failed picture
 * isn't requested again.
 */
export const getCachedImage = (src: string, onLoad?: () => void): HTMLImageElement | null => {
  let entry = entries.get(src);
  if (!entry) {
    entry = startLoading(src);
    entries.set(src, entry);
  }
  if (entry.state === 'loading' && onLoad) entry.waiting.add(onLoad);
  return entry.state === 'loaded' ? entry.image : null;
};
