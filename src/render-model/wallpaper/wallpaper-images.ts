import { reportWallpaperError } from './wallpaper-errors';

export const UNDECODABLE_WALLPAPER = 'Wallpaper image could not be decoded.';

interface ImageEntry {
  image: HTMLImageElement;
  onReady: Set<() => void>;
  onError: Set<(error: Error) => void>;
}

const entries = new Map<string, ImageEntry>();

const startLoading = (url: string): ImageEntry => {
  const image = new Image();
  const entry: ImageEntry = { image, onReady: new Set(), onError: new Set() };
  const settle = <Callback>(callbacks: Set<Callback>): Callback[] => {
    const waiting = [...callbacks];
    entry.onReady.clear();
    entry.onError.clear();
    return waiting;
  };
  // Loads the image with CORS. Otherwise, the effects couldn't read the pixels of a picture from another origin.
  image.crossOrigin = 'anonymous';
  image.onload = () => {
    for (const callback of settle(entry.onReady)) callback();
  };
  image.onerror = () => {
    entries.delete(url);
    const error = new Error(UNDECODABLE_WALLPAPER);
    const waiting = settle(entry.onError);
    reportWallpaperError(error.message);
    for (const callback of waiting) callback(error);
  };
  image.src = url;
  return entry;
};

/** Returns the decoded picture, or null while it loads. The callbacks then report the result. */
export const getWallpaperImage = (
  url: string,
  onReady?: () => void,
  onError?: (error: Error) => void,
): HTMLImageElement | null => {
  let entry = entries.get(url);
  if (!entry) {
    entry = startLoading(url);
    entries.set(url, entry);
  }
  if (entry.image.complete && entry.image.naturalWidth > 0) return entry.image;
  if (onReady) entry.onReady.add(onReady);
  if (onError) entry.onError.add(onError);
  return null;
};
