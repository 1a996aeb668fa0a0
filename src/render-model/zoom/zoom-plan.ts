import type { RecordingTime } from '#contracts/base/time-axes';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import { clamp, isFiniteNumber } from '../base/numbers';
import { rememberFor } from '../base/remember';
import { sortByStartTime } from '../timeline/segment-sources';
import { clampZoomLevel, DEFAULT_ZOOM_TRANSITION_SECONDS } from './zoom-settings';

/** Zoom animations up to this duration count as instant. */
export const INSTANT_SECONDS = 0.0001;
/** Duration of zooming in and out in older projects. */
export const OLDER_TRANSITION_SECONDS = 0.3;

/** A zoom point with its level in range and the calculated times of its animations. */
export interface PlannedZoom {
  point: ZoomPoint;
  level: number;
  easeIn: number;
  easeOut: number;
  /** When zooming in has finished. `outStart` is when zooming out starts. */
  inEnd: RecordingTime;
  outStart: RecordingTime;
}

const getTransitionSeconds = (point: ZoomPoint): { easeIn: number; easeOut: number } => {
  const length = Math.max(0, point.endTime - point.startTime);
  if (!(length > INSTANT_SECONDS)) return { easeIn: 0, easeOut: 0 };
  if (point.animationDuration !== undefined) {
    const wanted = isFiniteNumber(point.animationDuration) ? point.animationDuration : DEFAULT_ZOOM_TRANSITION_SECONDS;
    const each = clamp(wanted, 0, length);
    if (point.holdZoom) return { easeIn: each, easeOut: 0 };
    return { easeIn: Math.min(each, length / 2), easeOut: Math.min(each, length / 2) };
  }
  const easeIn = clamp(point.easeInDuration ?? OLDER_TRANSITION_SECONDS, 0, length);
  const easeOut = point.holdZoom ? 0 : clamp(point.easeOutDuration ?? OLDER_TRANSITION_SECONDS, 0, length);
  return { easeIn, easeOut: Math.min(easeOut, length - easeIn) };
};

/** Returns the zooms sorted by their start. Cached by the list's identity, so the list must not be changed in place. */
export const planZooms = rememberFor((zoomPoints: readonly ZoomPoint[]): readonly PlannedZoom[] =>
  sortByStartTime(zoomPoints).map((point, index) => {
    const { easeIn: wayIn, easeOut } = getTransitionSeconds(point);
    // Duration of zooming in, which is 0 for a zoom at the very start of the video.
    const easeIn = index === 0 && point.startTime === 0 ? 0 : wayIn;
    return {
      point,
      level: clampZoomLevel(point.zoomLevel),
      easeIn,
      easeOut,
      inEnd: point.startTime + easeIn,
      outStart: point.holdZoom ? point.endTime : point.endTime - easeOut,
    };
  }),
);
