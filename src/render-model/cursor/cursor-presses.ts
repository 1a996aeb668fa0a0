import type { RecordingTimeMs } from '#contracts/base/time-axes';
import type { CursorData } from '#contracts/capture/cursor-data';
import { easeOutCubic } from '../base/easing';
import { cacheForSamples, findLastAtOrBefore } from './cursor-track';

const PRESS_MS = 80;
const RELEASE_MS = 200;
/** Fraction of the animation after a click at which the cursor is largest. */
const BOUNCE_SHARE = 0.7;
const PRESSED_SCALE = 0.92;
const BOUNCE_SCALE = 1.02;

interface PressIndex {
  starts: Float64Array;
  ends: Float64Array;
  /** For each release of the mouse button, the time of the last sample with the button pressed. */
  lastPressedTimes: Float64Array;
}

export const getPressIndex = cacheForSamples((positions): PressIndex => {
  const starts: RecordingTimeMs[] = [];
  const ends: RecordingTimeMs[] = [];
  const lastPressedTimes: RecordingTimeMs[] = [];
  for (let current = 1; current < positions.length; current++) {
    const before = positions[current - 1]!;
    const sample = positions[current]!;
    if (!before.pressed === !sample.pressed) continue;
    if (sample.pressed) {
      starts.push(sample.timestamp);
    } else {
      ends.push(sample.timestamp);
      lastPressedTimes.push(before.timestamp);
    }
  }
  return {
    starts: new Float64Array(starts),
    ends: new Float64Array(ends),
    lastPressedTimes: new Float64Array(lastPressedTimes),
  };
});

/** Returns the cursor's scale at a time: smaller during a click, larger just after it. */
export const getClickScale = (cursorData: CursorData, time: RecordingTimeMs): number => {
  const { starts, ends } = getPressIndex(cursorData);
  const pressedAt = starts[findLastAtOrBefore(starts, time)] ?? -1;
  const releasedAt = ends[findLastAtOrBefore(ends, time)] ?? -1;
  if (pressedAt > releasedAt) return 1 - (1 - PRESSED_SCALE) * easeOutCubic((time - pressedAt) / PRESS_MS);
  const share = (time - releasedAt) / RELEASE_MS;
  if (!(releasedAt > pressedAt && share < 1)) return 1;
  return share < BOUNCE_SHARE
    ? PRESSED_SCALE + (BOUNCE_SCALE - PRESSED_SCALE) * easeOutCubic(share / BOUNCE_SHARE)
    : BOUNCE_SCALE - (BOUNCE_SCALE - 1) * easeOutCubic((share - BOUNCE_SHARE) / (1 - BOUNCE_SHARE));
};
