import type { VideoTime } from '#contracts/base/time-axes';
import type { Overlay } from '#contracts/project/overlays';
import { clamp } from '../base/numbers';

/** Latest start of overlays that are visible from the first frame on, without an entrance animation. */
export const OVERLAY_FIRST_FRAME_EPSILON_SECONDS = 1e-6;

const ACTIVE_TOLERANCE_SECONDS = 0.0001;
export const LONGEST_FADE_SECONDS = 0.2;

type Span = Pick<Overlay, 'startTime' | 'endTime'>;

export const hasBegun = ({ startTime }: Span, time: VideoTime): boolean => startTime - ACTIVE_TOLERANCE_SECONDS <= time;
/** Whether the overlay has ended. Also true for an invalid end. */
export const hasEnded = ({ endTime }: Span, time: VideoTime): boolean => !(endTime + ACTIVE_TOLERANCE_SECONDS >= time);

export const isActiveAt = (overlay: Span, time: VideoTime): boolean =>
  hasBegun(overlay, time) && !hasEnded(overlay, time);

/** Returns the opacity while an overlay fades in or out. Only the style "fade" does. */
export const getOverlayFadeOpacity = (
  { startTime, endTime }: Span,
  time: VideoTime,
  animationStyle: string | null | undefined,
): number => {
  if (animationStyle !== 'fade') return 1;
  const ramp = Math.min(LONGEST_FADE_SECONDS, Math.max(0, endTime - startTime) / 2);
  if (!(ramp > 0)) return 1;
  const fadeIn = startTime <= OVERLAY_FIRST_FRAME_EPSILON_SECONDS ? 1 : clamp((time - startTime) / ramp, 0, 1);
  return Math.min(fadeIn, clamp((endTime - time) / ramp, 0, 1));
};
