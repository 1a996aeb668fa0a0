/** Its detail tells whether an uploaded wallpaper is being dragged; a canvas then shows what the pan crops away. */
export const WALLPAPER_PAN_PREVIEW_EVENT = 'lumarek:wallpaper-pan-preview';

export function setWallpaperPanPreviewActive(active: boolean): void {
  dispatchEvent(new CustomEvent(WALLPAPER_PAN_PREVIEW_EVENT, { detail: active }));
}
