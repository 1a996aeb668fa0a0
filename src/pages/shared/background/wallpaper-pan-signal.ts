/** Event whose detail is true while an uploaded wallpaper is dragged. The canvas then shows the cropped parts, too. */
export const WALLPAPER_PAN_PREVIEW_EVENT = 'lumarek:wallpaper-pan-preview';

export function setWallpaperPanPreviewActive(active: boolean): void {
  dispatchEvent(new CustomEvent(WALLPAPER_PAN_PREVIEW_EVENT, { detail: active }));
}
