/** A picture's file, as a page sends it to a worker. */
export interface PictureFile {
  /** Identifies the picture. */
  name: string;
  blob: Blob;
}

const dataUrlNames = new Map<string, string>();

/** Returns a short name for a picture's URL. A data URL has megabytes, which every cache key and message would copy. */
export function nameOfPicture(url: string): string {
  if (!url.startsWith('data:')) return url;
  if (!dataUrlNames.has(url)) dataUrlNames.set(url, `embedded:${dataUrlNames.size}`);
  return dataUrlNames.get(url)!;
}

const KEPT_MS = 10_000;

/** Creates a function for pages that reads a picture's file and keeps the last one. */
export function createLastFileReader(): (url: string) => Promise<PictureFile> {
  let last: PictureFile | null = null;
  return async (url) => {
    const name = nameOfPicture(url);
    if (last?.name === name) return last;
    const response = await fetch(url);
    if (!response.ok) throw new Error(`Couldn't read image asset (${response.status}).`);
    last = { name, blob: await response.blob() };
    return last;
  };
}

/**
 * Creates a function for workers that decodes a picture and keeps the last one for a while, since each step of a slider
 * needs it again. Draw the bitmap before awaiting anything else, because it may be closed then.
 */
export function createLastFileDecoder(): (file: PictureFile) => Promise<ImageBitmap> {
  let last: { name: string; bitmap: ImageBitmap } | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const release = () => {
    last?.bitmap.close();
    last = null;
  };
  return async ({ name, blob }) => {
    clearTimeout(timer);
    if (last?.name !== name) {
      release();
      last = { name, bitmap: await createImageBitmap(blob) };
    }
    timer = setTimeout(release, KEPT_MS);
    return last.bitmap;
  };
}
