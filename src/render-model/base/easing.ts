/*
 * Turns linear progress into eased progress from 0 to 1. A curve from `cubicBezier` treats
 * progress as x: `solve` finds the curve parameter `s` that belongs to it, and `coordinate` then
 * gives y at that `s`. The curves keep no state between calls.
 */
import { clamp } from './numbers';

type Easing = (progress: number) => number;

export const easeOutCubic: Easing = (progress) => 1 - (1 - clamp(progress, 0, 1)) ** 3;

/** Creates an easing function like CSS's `cubic-bezier`. */
const cubicBezier = (x1: number, y1: number, x2: number, y2: number): Easing => {
  const coordinate = (first: number, second: number, s: number) =>
    3 * (1 - s) * (1 - s) * s * first + 3 * (1 - s) * s * s * second + s * s * s;
  // Derivative of `coordinate` for x, by which Newton's method in `solve` divides.
  const slope = (s: number) => 3 * (1 - s) * (1 - s) * x1 + 6 * (1 - s) * s * (x2 - x1) + 3 * s * s * (1 - x2);

  const solve = (x: number): number => {
    let s = x;
    for (let step = 0; step < 8; step++) {
      const rise = slope(s);
      // Dividing by an almost flat slope would throw `s` far off the curve.
      if (Math.abs(rise) < 1e-6) break;
      s -= (coordinate(x1, x2, s) - x) / rise;
    }
    if (s >= 0 && s <= 1) return s;

    // Newton's method left the range, so bisection starts over. It relies on x growing with `s`,
    // which holds while `x1` and `x2` are within 0 to 1.
    s = x;
    let lowest = 0;
    let highest = 1;
    for (let step = 0; step < 12; step++) {
      const reached = coordinate(x1, x2, s);
      if (Math.abs(reached - x) < 1e-7) break;
      if (reached > x) highest = s;
      else lowest = s;
      s = (lowest + highest) / 2;
    }
    return s;
  };

  return (progress) => {
    // The negated comparison also catches NaN.
    if (!(progress > 0)) return 0;
    return progress >= 1 ? 1 : coordinate(y1, y2, solve(progress));
  };
};

export const easeZoomInMotion = cubicBezier(0.4, 0, 0.12, 1);
export const easeZoomOutMotion = cubicBezier(0.4, 0, 0.12, 1);
export const easeZoomConnectedMotion = cubicBezier(0.35, 0, 0.12, 1);
/** Easing for a padding that changes between two segments. Starts slightly below 0. */
export const easeSplitPaddingMotion = cubicBezier(1, -0.01, 0.4, 0.68);
export const easeCameraMotion = cubicBezier(0.22, 1, 0.36, 1);
export const easeCameraCornerMotion = cubicBezier(0.3, 0.9, 0.4, 1);
export const easeCameraScreenMotion = cubicBezier(0.35, 0, 0.15, 1);
export const easeCameraSlideMotion = cubicBezier(0.68, 0, 0, 0.99);
export const easeTitleCardMotion = cubicBezier(0.68, 0, 0, 0.99);
/** Easing for the cursor's return to its first position at the end of a video. */
export const easeCursorLoopMotion = cubicBezier(0.81, 0.06, 0.29, 0.98);
