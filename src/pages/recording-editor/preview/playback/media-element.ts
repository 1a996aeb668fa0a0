/** What the preview uses of a video or audio element. */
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

/** Sound reaches wireless headphones late, but no later than this. */
const LONGEST_LAG_SECONDS = 0.5;
const CAUGHT_UP_SECONDS = 0.02;
/** Hardly noticed, since an element keeps the pitch. */
export const CATCH_UP_FACTOR = 1.05;

/**
 * Whether sound that has begun late should play faster until it is in time. After a seek it would be as late again, and
 * each seek leaves a gap.
 */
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
    // A pause or a new source came before the start.
    if (error instanceof Error && error.name === 'AbortError') return;
    console.warn(`[preview] ${label} play() failed.`, error);
  });
}

/** The media server's token opens every file of the application, so it never goes into a log. */
const maskToken = (text: string): string => text.replace(/\btoken=[^&\s]*/g, 'token=***');

export function logPreviewMediaError(label: string, element: PreviewMedia): void {
  const { error, networkState, readyState, src, currentSrc } = element;
  const facts = { code: error?.code, message: error?.message, networkState, readyState, src, currentSrc };
  const listed = Object.entries(facts).map(([name, value]) => `${name}=${value === '' ? 'none' : (value ?? 'none')}`);
  console.warn(maskToken(`[preview] ${label} failed to load. ${listed.join(' ')}`));
}
