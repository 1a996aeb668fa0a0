type CacheEntry =
  { state: 'loading'; waiting: Set<() => void> } | { state: 'loaded'; image: HTMLImageElement } | { state: 'failed' };

const entries = new Map<string, CacheEntry>();

const startLoading = (src: string): CacheEntry => {
  const waiting = new Set<() => void>();
  const entry: CacheEntry = { state: 'loading', waiting };
  const image = new Image();
  // A local file is of another origin, and would make the canvas that it is drawn on unreadable.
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
 * The page's picture at an address, or null while there is none. `onLoad` is called once when it arrives. A picture that
 * failed is not asked for again while the page lives.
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
