/** `crossOrigin` keeps the canvas readable, although the files come from another origin. */
export const PREVIEW_MEDIA_SETTINGS = { hidden: true, preload: 'auto', crossOrigin: 'anonymous' } as const;

let opened: HTMLVideoElement | null = null;

/**
 * Keeps the video element that has read a new recording's length. It decodes the first frame while the page renders.
 */
export function keepOpenedVideo(video: HTMLVideoElement): void {
  opened = video;
}

/**
 * Returns the video element that was kept while a recording was opened. Later calls return null, because only one
 * preview can play it.
 */
export function takeOpenedVideo(): HTMLVideoElement | null {
  const video = opened;
  opened = null;
  return video;
}
