import { messageOf } from '#contracts/base/message-of';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import { offeredBridge } from '#page-services/page-bridge';

type ImportedDesktopWallpaper = { ok: true; assetUrl: string } | { ok: false; error: string };

/** Never fails: the reason is for the user. */
export async function importDesktopWallpaper(): Promise<ImportedDesktopWallpaper> {
  try {
    const answer = await offeredBridge().importCurrentDesktopWallpaper?.();
    return answer ?? { ok: false, error: 'Desktop wallpaper import is unavailable.' };
  } catch (failure) {
    return { ok: false, error: messageOf(failure) || 'Desktop wallpaper could not be imported.' };
  }
}

/** Gives a background that lacks the desktop's picture that picture. Without one, the colour under it shows. */
export async function completeDesktopPicture(background: BackgroundSettings): Promise<BackgroundSettings> {
  const { wallpaperUploadSource, ...rest } = background;
  const answer = await importDesktopWallpaper();
  if (answer.ok) return { ...rest, wallpaperUploadSource: 'desktop', wallpaperUploadUrl: answer.assetUrl };
  return wallpaperUploadSource ? rest : background;
}
