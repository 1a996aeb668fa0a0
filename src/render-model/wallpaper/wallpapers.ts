import type { BackgroundSettings } from '#contracts/project/background-settings';
import { CUSTOM_WALLPAPERS, MAC_WALLPAPERS } from '#contracts/project/wallpaper-catalogue';

export { CUSTOM_WALLPAPERS, MAC_WALLPAPERS };

export const getWallpaperFullUrl = (id: string): string | null =>
  [...MAC_WALLPAPERS, ...CUSTOM_WALLPAPERS].find((entry) => entry.id === id)?.full ?? null;

/** Whether the URL is that of an imported desktop wallpaper. */
export const isDesktopWallpaperAssetUrl = (url: string | null | undefined): boolean =>
  /(^|[/-])desktop-wallpaper\.(png|jpe?g|webp)([?#].*)?$/is.test(url ?? '');

/** Whether the uploaded picture is the desktop's wallpaper, which is always shown completely. */
export const isDesktopWallpaperBackground = ({
  wallpaperUploadUrl,
  wallpaperUploadSource,
}: Pick<BackgroundSettings, 'wallpaperUploadUrl' | 'wallpaperUploadSource'>): boolean => {
  if (!wallpaperUploadUrl) return false;
  return wallpaperUploadSource ? wallpaperUploadSource === 'desktop' : isDesktopWallpaperAssetUrl(wallpaperUploadUrl);
};

/**
 * Removes the URL of the desktop's wallpaper from settings that are stored for later use. It points to a temporary file
 * or a file of one project, which will soon be missing, and settings with a missing picture can't be saved.
 */
export function forgetDesktopPicture<Settings extends { background: BackgroundSettings }>(
  settings: Settings,
): Settings {
  if (!settings.background || !isDesktopWallpaperBackground(settings.background)) return settings;
  const { wallpaperUploadUrl: _url, ...background } = settings.background;
  return { ...settings, background: { ...background, wallpaperUploadSource: 'desktop' } };
}

/** Whether the background uses the desktop's wallpaper, but has no picture of it yet. */
export const lacksDesktopPicture = ({
  wallpaperUploadUrl,
  wallpaperUploadSource,
}: Pick<BackgroundSettings, 'wallpaperUploadUrl' | 'wallpaperUploadSource'>): boolean =>
  wallpaperUploadSource === 'desktop' && !wallpaperUploadUrl;

/** Returns the URL of the background's picture, or null for a colour or gradient. */
export const getBackgroundPictureUrl = ({
  wallpaperUploadUrl,
  wallpaperId,
}: Pick<BackgroundSettings, 'wallpaperUploadUrl' | 'wallpaperId'>): string | null =>
  wallpaperUploadUrl || (wallpaperId ? getWallpaperFullUrl(wallpaperId) : null);
