import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { isReadable } from '#page-services/media/is-readable';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import {
  forgetDesktopPicture,
  isDesktopWallpaperAssetUrl,
  isDesktopWallpaperBackground,
} from '#render-model/wallpaper/wallpapers';
import { readStoredManifest } from '../document/stored-manifest';
import { captureUrlOf } from '../source/capture-bitmap';
import { readAssetAsDataUrl, replaceImageUrls } from '../source/embed-images';
import { type CaptureSession, createCaptureSession } from './capture-session';

async function beginRecovery(): Promise<string | null> {
  try {
    return (await getPageBridge().beginEditorRecovery('capture')).sessionId;
  } catch (error) {
    console.warn('Failed to start capture recovery:', error);
    return null;
  }
}

/** Text is measured with this font. Without it the fallback is measured and drawn, on the stage and in exports alike. */
const loadTextFonts = () =>
  Promise.allSettled(['Inter Variable', 'Inter'].map((family) => document.fonts.load(`16px "${family}"`)));

/** A checkpoint's pictures are files of its recovery session, which are deleted when this window closes. */
const embedRecoveredImage = (url: string) =>
  url.startsWith('lumarek-file:') && !isDesktopWallpaperAssetUrl(url) ? readAssetAsDataUrl(url).catch(() => url) : url;

/** The import of the desktop's wallpaper is a temporary file. Once it is gone, the wallpaper is imported anew. */
async function findDesktopPicture(document: CaptureManifest): Promise<CaptureManifest> {
  const { background } = document.settings;
  if (!isDesktopWallpaperBackground(background)) return document;
  const isThere = await isReadable(background.wallpaperUploadUrl!);
  return isThere ? document : { ...document, settings: forgetDesktopPicture(document.settings) };
}

/** The page is built meanwhile, and finds the picture of this address decoded. */
const decodeEarly = (src: string) =>
  void Object.assign(new Image(), { crossOrigin: 'anonymous', src })
    .decode()
    .catch(() => {});

/** Opens the screenshot that the main process holds for this window. Throws a message for the user. */
export async function launchCaptureSession(): Promise<CaptureSession> {
  if (!hasPageBridge()) throw new Error('Capture editor must be opened from the app.');
  const [launch] = await Promise.all([getPageBridge().consumePendingCaptureData(), loadTextFonts()]);
  if (!launch) throw new Error('No pending screenshot to edit.');
  decodeEarly(captureUrlOf({ pngPath: launch.pngPath, sourceRevision: launch.manifest?.sourceRevision ?? 0 }));
  if (launch.manifest === null) return createCaptureSession(launch, beginRecovery());
  const stored = readStoredManifest(launch.manifest, launch.captureTimestamp ?? Date.now());
  const recoverySessionId = beginRecovery();
  const manifest = await replaceImageUrls(await findDesktopPicture(stored), embedRecoveredImage);
  return createCaptureSession({ ...launch, manifest }, recoverySessionId);
}
