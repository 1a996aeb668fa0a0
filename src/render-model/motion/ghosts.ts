import type { Point } from '#contracts/base/geometry';
import { clamp, lerp } from '../base/numbers';
import { distanceBetween } from '../base/vectors';
import type { MotionBlurSnapshot } from './motion-blur';

/**
 * Average position of the faint copies that form the motion blur, between the previous view (0) and the present one
 * (1).
 */
const MEAN_POSITION = 0.625;
const STRENGTH = 3.5;

/** A faint copy of a frame for motion blur, drawn at `t` between the previous view (0) and the present one (1). */
interface GhostStamp {
  t: number;
  alpha: number;
}

const getTravelPx = (
  previous: MotionBlurSnapshot,
  current: MotionBlurSnapshot,
  canvasWidth: number,
  canvasHeight: number,
): number => {
  const pan = Math.hypot(current.zoomCenterX - previous.zoomCenterX, current.zoomCenterY - previous.zoomCenterY);
  const growth = current.zoomLevel > 0 ? Math.abs(current.zoomLevel - previous.zoomLevel) / current.zoomLevel : 0;
  return pan * current.zoomLevel + (growth * Math.hypot(canvasWidth, canvasHeight)) / 2;
};

/** Plans the faint copies that show a frame's motion. Copies near the previous position are fainter. */
export const planGhostStamps = ({
  previous,
  current,
  canvasWidth,
  canvasHeight,
  blurIntensity,
  baseAlpha,
  maxSamples = 7,
  minSamples = 2,
  targetSpacingPx = 3,
}: {
  previous: MotionBlurSnapshot;
  current: MotionBlurSnapshot;
  canvasWidth: number;
  canvasHeight: number;
  blurIntensity: number;
  baseAlpha: number;
  maxSamples?: number;
  minSamples?: number;
  targetSpacingPx?: number;
}): GhostStamp[] => {
  if (!(blurIntensity > 0 && baseAlpha > 0)) return [];
  const travel = getTravelPx(previous, current, canvasWidth, canvasHeight);
  const count = clamp(Math.ceil(travel / Math.max(0.001, targetSpacingPx)), minSamples, maxSamples);
  const strength = STRENGTH * blurIntensity * baseAlpha;
  // Places a single faint copy in the middle. The calculation below needs at least two.
  if (count === 1) return [{ t: 0.5, alpha: Math.min(1, strength) }];

  const sum = count / 2;
  const sumOfSquares = (count * (2 * count + 1)) / (6 * (count + 1));
  const offset = (sumOfSquares - MEAN_POSITION * sum) / (MEAN_POSITION * count - sum);
  const scale = strength / (sum + count * offset);
  return Array.from({ length: count }, (_, index) => {
    const t = (index + 1) / (count + 1);
    return { t, alpha: Math.min(1, scale * (t + offset)) };
  });
};

/** Returns the faded copies behind a moving camera bubble, the oldest and faintest first. */
export const buildGhostTrail = <Value>({
  rawT,
  prevCenter,
  targetCenter,
  canvasShortSide,
  applyEasing,
  lerp: interpolate,
  passes = 4,
  spread = 0.14,
}: {
  /** Progress of the movement before easing. */
  rawT: number;
  prevCenter: Point;
  targetCenter: Point;
  canvasShortSide: number;
  applyEasing: (progress: number) => number;
  lerp: (progress: number) => Value;
  passes?: number;
  spread?: number;
}): { value: Value; alpha: number }[] => {
  const way = distanceBetween(prevCenter, targetCenter) / canvasShortSide;
  const baseAlpha = 0.125 * lerp(1, 0.75, clamp((way - 0.1) / 0.4, 0, 1));
  return Array.from({ length: passes }, (_, index) => {
    const age = passes - index;
    const progress = Math.max(0, rawT - (age / passes) * spread);
    return { value: interpolate(applyEasing(progress)), alpha: baseAlpha * (1 - age / (passes + 1)) };
  });
};
