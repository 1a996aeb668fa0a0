/** Name of the event that reports an error to the panel of the wallpaper effects. */
export const WALLPAPER_EFFECTS_ERROR_EVENT = 'lumarek:wallpaper-effects-error';

export const reportWallpaperError = (message: string): void => {
  dispatchEvent(new CustomEvent(WALLPAPER_EFFECTS_ERROR_EVENT, { detail: message }));
};
