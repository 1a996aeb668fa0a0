import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { isReadable } from '#page-services/media/is-readable';
import { toLocalAssetUrl, toLocalFileUrl } from '#page-services/media/local-asset-url';

/** Identifies the pixels of a screenshot. Save rewrites the file under the same path and increases the revision. */
export type CaptureSource = Pick<CaptureManifest, 'pngPath' | 'sourceRevision'>;

/**
 * Whether the picture belongs to a project. A project keeps the original pixels and draws the layers over them each
 * time it is opened. Only a PNG outside a project is replaced by the finished picture.
 */
export const isInProject = ({ pngPath }: CaptureSource): boolean => /\.lumarek\/screenshot\.png$/i.test(pngPath);

export const captureUrlOf = ({ pngPath, sourceRevision }: CaptureSource): string =>
  toLocalAssetUrl(pngPath.startsWith('/') ? toLocalFileUrl(pngPath) : pngPath, sourceRevision);

export async function fetchImageBlob(url: string): Promise<Blob> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`Couldn't read image asset (${response.status}).`);
  return response.blob();
}

export const canReadSource = (source: CaptureSource): Promise<boolean> => isReadable(captureUrlOf(source));

/** Loads a picture and decodes it off the main thread. The caller must close the bitmap. */
export const fetchImageBitmap = async (url: string): Promise<ImageBitmap> =>
  createImageBitmap(await fetchImageBlob(url));

export const loadCaptureBitmap = (source: CaptureSource): Promise<ImageBitmap> =>
  fetchImageBitmap(captureUrlOf(source));
