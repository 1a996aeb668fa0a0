/** A file of another origin would make the canvas unreadable. */
export const PREVIEW_MEDIA_SETTINGS = { hidden: true, preload: 'auto', crossOrigin: 'anonymous' } as const;

let opened: HTMLVideoElement | null = null;

/** Keeps the element that has read a new recording's length. It decodes the first frame while the page renders. */
export function keepOpenedVideo(video: HTMLVideoElement): void {
  opened = video;
}

/** Gives that element once, to the preview that is to play with it. */
export function takeOpenedVideo(): HTMLVideoElement | null {
  const video = opened;
  opened = null;
  return video;
}
