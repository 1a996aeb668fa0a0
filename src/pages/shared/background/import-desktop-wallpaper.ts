import { messageOf } from '#contracts/base/message-of';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import { offeredBridge } from '#page-services/page-bridge';

type ImportedDesktopWallpaper = { ok: true; assetUrl: string } | { ok: false; error: string };

/** Imports the wallpaper of the user's desktop. Never rejects, but returns an error message for the user. */
export async function importDesktopWallpaper(): Promise<ImportedDesktopWallpaper> {
  try {
    const answer = await offeredBridge().importCurrentDesktopWallpaper?.();
    return answer ?? { ok: false, error: 'Desktop wallpaper import is unavailable.' };
  } catch (failure) {
    return { ok: false, error: messageOf(failure) || 'Desktop wallpaper could not be imported.' };
  }
}

/** Adds the desktop's wallpaper to a background that lacks it. If the import fails, the background shows its colour. */
export async function completeDesktopPicture(background: BackgroundSettings): Promise<BackgroundSettings> {
  const { wallpaperUploadSource, ...rest } = background;
  const answer = await importDesktopWallpaper();
  if (answer.ok) return { ...rest, wallpaperUploadSource: 'desktop', wallpaperUploadUrl: answer.assetUrl };
  return wallpaperUploadSource ? rest : background;
}
