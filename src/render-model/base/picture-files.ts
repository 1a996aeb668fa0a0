/** A picture's file, as a page hands it to a worker. */
export interface PictureFile {
  /** The same for the same picture. */
  name: string;
  blob: Blob;
}

const dataUrlNames = new Map<string, string>();

/** A short name for a picture. A data URL has megabytes, which every key and message made of it would copy. */
export function nameOfPicture(url: string): string {
  if (!url.startsWith('data:')) return url;
  if (!dataUrlNames.has(url)) dataUrlNames.set(url, `embedded:${dataUrlNames.size}`);
  return dataUrlNames.get(url)!;
}

const KEPT_MS = 10_000;

/** For a page: reads a picture's file once for as long as the same one is asked for. */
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
 * For a worker: each step of a slider needs the same large picture, so it stays decoded for a while. The bitmap remains
 * the decoder's: draw it before anything else is awaited.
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
