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

/** Loads the font of text layers. Texts would otherwise be measured and drawn in a fallback font. */
const loadTextFonts = () =>
  Promise.allSettled(['Inter Variable', 'Inter'].map((family) => document.fonts.load(`16px "${family}"`)));

/** Embeds a recovered picture. Its file belongs to the recovery session and is deleted when this window closes. */
const embedRecoveredImage = (url: string) =>
  url.startsWith('lumarek-file:') && !isDesktopWallpaperAssetUrl(url) ? readAssetAsDataUrl(url).catch(() => url) : url;

/** Removes the desktop's wallpaper if its temporary file is gone. The wallpaper is then imported again. */
async function removeMissingWallpaper(document: CaptureManifest): Promise<CaptureManifest> {
  const { background } = document.settings;
  if (!isDesktopWallpaperBackground(background)) return document;
  const isStillReadable = await isReadable(background.wallpaperUploadUrl!);
  return isStillReadable ? document : { ...document, settings: forgetDesktopPicture(document.settings) };
}

/** Decodes the screenshot while the page is being built, so that the page can show it at once. */
const decodeEarly = (src: string) =>
  void Object.assign(new Image(), { crossOrigin: 'anonymous', src })
    .decode()
    .catch(() => {});

/** Opens the screenshot that the main process has assigned to this window. Rejects with a message for the user. */
export async function launchCaptureSession(): Promise<CaptureSession> {
  if (!hasPageBridge()) throw new Error('Capture editor must be opened from the app.');
  const [launch] = await Promise.all([getPageBridge().consumePendingCaptureData(), loadTextFonts()]);
  if (!launch) throw new Error('No pending screenshot to edit.');
  decodeEarly(captureUrlOf({ pngPath: launch.pngPath, sourceRevision: launch.manifest?.sourceRevision ?? 0 }));
  if (launch.manifest === null) return createCaptureSession(launch, beginRecovery());
  const stored = readStoredManifest(launch.manifest, launch.captureTimestamp ?? Date.now());
  const recoverySessionId = beginRecovery();
  const manifest = await replaceImageUrls(await removeMissingWallpaper(stored), embedRecoveredImage);
  return createCaptureSession({ ...launch, manifest }, recoverySessionId);
}
