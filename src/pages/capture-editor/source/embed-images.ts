import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { fetchImageBlob } from './capture-bitmap';

export async function readAssetAsDataUrl(url: string): Promise<string> {
  const blob = await fetchImageBlob(url);
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error ?? new Error("Couldn't serialize image asset."));
    reader.readAsDataURL(blob);
  });
}

/** Returns a copy of the document with other URLs for its image layers and its uploaded wallpaper. */
export async function replaceImageUrls(
  document: CaptureManifest,
  replace: (url: string) => string | Promise<string>,
): Promise<CaptureManifest> {
  const { background } = document.settings;
  const [imageOverlays, wallpaperUploadUrl] = await Promise.all([
    Promise.all(document.imageOverlays.map(async (image) => ({ ...image, src: await replace(image.src) }))),
    background.wallpaperUploadUrl && replace(background.wallpaperUploadUrl),
  ]);
  if (!wallpaperUploadUrl || wallpaperUploadUrl === background.wallpaperUploadUrl)
    return { ...document, imageOverlays };
  const wallpaperUploadSource = background.wallpaperUploadSource ?? 'custom';
  const settings = { ...document.settings, background: { ...background, wallpaperUploadUrl, wallpaperUploadSource } };
  return { ...document, imageOverlays, settings };
}

/** Returns the document for storage, with data URLs in place of object URLs, which end with this page. */
export const inlineBlobAssets = (document: CaptureManifest): Promise<CaptureManifest> =>
  replaceImageUrls(document, (url) => (url.startsWith('blob:') ? readAssetAsDataUrl(url) : url));
