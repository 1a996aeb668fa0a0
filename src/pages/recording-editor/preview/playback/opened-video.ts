/** `crossOrigin` keeps the canvas readable, although the files come from another origin. */
export const PREVIEW_MEDIA_SETTINGS = { hidden: true, preload: 'auto', crossOrigin: 'anonymous' } as const;

let opened: HTMLVideoElement | null = null;

/** Keeps the element that has read a new recording's length. It decodes the first frame while the page renders. */
export function keepOpenedVideo(video: HTMLVideoElement): void {
  opened = video;
}

/** Returns the kept element once, for the preview that will play it. */
export function takeOpenedVideo(): HTMLVideoElement | null {
  const video = opened;
  opened = null;
  return video;
}
