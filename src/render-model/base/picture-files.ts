/** A picture's file, as a page hands it to a worker. */
export interface PictureFile {
  url: string;
  blob: Blob;
}

const KEPT_MS = 10_000;

/** For a page: reads a picture's file once for as long as the same one is asked for. */
export function createLastFileReader(): (url: string) => Promise<PictureFile> {
  let last: PictureFile | null = null;
  return async (url) => {
    if (last?.url === url) return last;
    const response = await fetch(url);
    if (!response.ok) throw new Error(`Couldn't read image asset (${response.status}).`);
    last = { url, blob: await response.blob() };
    return last;
  };
}

/**
 * For a worker: each step of a slider needs the same large picture, so it stays decoded for a while. The bitmap remains
 * the decoder's: draw it before anything else is awaited.
 */
export function createLastFileDecoder(): (file: PictureFile) => Promise<ImageBitmap> {
  let last: { url: string; bitmap: ImageBitmap } | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const release = () => {
    last?.bitmap.close();
    last = null;
  };
  return async ({ url, blob }) => {
    clearTimeout(timer);
    if (last?.url !== url) {
      release();
      last = { url, bitmap: await createImageBitmap(blob) };
    }
    timer = setTimeout(release, KEPT_MS);
    return last.bitmap;
  };
}
