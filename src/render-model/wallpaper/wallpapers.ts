import type { BackgroundSettings } from '#contracts/project/background-settings';
import { CUSTOM_WALLPAPERS, MAC_WALLPAPERS } from '#contracts/project/wallpaper-catalogue';

export { CUSTOM_WALLPAPERS, MAC_WALLPAPERS };

export const getWallpaperFullUrl = (id: string): string | null =>
  [...MAC_WALLPAPERS, ...CUSTOM_WALLPAPERS].find((entry) => entry.id === id)?.full ?? null;

/** True for the files that the import of the system's desktop wallpaper makes. */
export const isDesktopWallpaperAssetUrl = (url: string | null | undefined): boolean =>
  /(^|[/-])desktop-wallpaper\.(png|jpe?g|webp)([?#].*)?$/is.test(url ?? '');

/** True when the uploaded picture is the system's desktop wallpaper, which is always shown whole. */
export const isDesktopWallpaperBackground = ({
  wallpaperUploadUrl,
  wallpaperUploadSource,
}: Pick<BackgroundSettings, 'wallpaperUploadUrl' | 'wallpaperUploadSource'>): boolean => {
  if (!wallpaperUploadUrl) return false;
  return wallpaperUploadSource ? wallpaperUploadSource === 'desktop' : isDesktopWallpaperAssetUrl(wallpaperUploadUrl);
};

/**
 * Leaves the desktop's wallpaper without its address, for settings that are kept for other days. It names a temporary
 * file or one project's, which will soon be gone, and what shows a missing picture can't be saved.
 */
export function forgetDesktopPicture<Settings extends { background: BackgroundSettings }>(
  settings: Settings,
): Settings {
  if (!settings.background || !isDesktopWallpaperBackground(settings.background)) return settings;
  const { wallpaperUploadUrl: _url, ...background } = settings.background;
  return { ...settings, background: { ...background, wallpaperUploadSource: 'desktop' } };
}

/** Whether the background is to show the desktop's wallpaper as it is now. */
export const lacksDesktopPicture = ({
  wallpaperUploadUrl,
  wallpaperUploadSource,
}: Pick<BackgroundSettings, 'wallpaperUploadUrl' | 'wallpaperUploadSource'>): boolean =>
  wallpaperUploadSource === 'desktop' && !wallpaperUploadUrl;

/** The address of the picture that a background shows, or null for a colour or gradient. */
export const getBackgroundPictureUrl = ({
  wallpaperUploadUrl,
  wallpaperId,
}: Pick<BackgroundSettings, 'wallpaperUploadUrl' | 'wallpaperId'>): string | null =>
  wallpaperUploadUrl || (wallpaperId ? getWallpaperFullUrl(wallpaperId) : null);
