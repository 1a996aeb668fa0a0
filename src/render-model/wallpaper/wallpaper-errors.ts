/** The panel of the wallpaper effects listens for this event and shows its detail. */
export const WALLPAPER_EFFECTS_ERROR_EVENT = 'lumarek:wallpaper-effects-error';

export const reportWallpaperError = (message: string): void => {
  dispatchEvent(new CustomEvent(WALLPAPER_EFFECTS_ERROR_EVENT, { detail: message }));
};
