/** The part of a video or audio element that the preview uses. */
export type PreviewMedia = Pick<
  HTMLMediaElement,
  | 'currentSrc'
  | 'currentTime'
  | 'duration'
  | 'ended'
  | 'error'
  | 'networkState'
  | 'paused'
  | 'playbackRate'
  | 'readyState'
  | 'seeking'
  | 'src'
  | 'volume'
  | 'load'
  | 'pause'
  | 'play'
  | 'removeAttribute'
> &
  EventTarget;

export const HAVE_CURRENT_DATA = 2;
export const HAVE_FUTURE_DATA = 3;

/** Longest delay of sound, which occurs with wireless headphones. */
const LONGEST_LAG_SECONDS = 0.5;
const CAUGHT_UP_SECONDS = 0.02;
/** Playback rate for catching up. Hardly noticeable, because an element preserves the pitch. */
export const CATCH_UP_FACTOR = 1.05;

/** Whether delayed sound should play faster until it is in sync. A seek would leave a gap and end in the same delay. */
export function isCatchingUp(
  { paused, playbackRate }: Pick<PreviewMedia, 'paused' | 'playbackRate'>,
  speed: number,
  lagSeconds: number,
  allowedLagSeconds: number,
): boolean {
  const leastLag = playbackRate > speed ? CAUGHT_UP_SECONDS : allowedLagSeconds;
  return !paused && lagSeconds > leastLag && lagSeconds < LONGEST_LAG_SECONDS;
}

export function playMediaSafely(element: PreviewMedia, label: string): void {
  element.play().catch((error: unknown) => {
    // Ignores a start that a pause or a new source has interrupted.
    if (error instanceof Error && error.name === 'AbortError') return;
    console.warn(`[preview] ${label} play() failed.`, error);
  });
}

/** Removes the media server's token from a log entry. It gives access to all files of the application. */
const maskToken = (text: string): string => text.replace(/\btoken=[^&\s]*/g, 'token=***');

export function logPreviewMediaError(label: string, element: PreviewMedia): void {
  const { error, networkState, readyState, src, currentSrc } = element;
  const facts = { code: error?.code, message: error?.message, networkState, readyState, src, currentSrc };
  const listed = Object.entries(facts).map(([name, value]) => `${name}=${value === '' ? 'none' : (value ?? 'none')}`);
  console.warn(maskToken(`[preview] ${label} failed to load. ${listed.join(' ')}`));
}
