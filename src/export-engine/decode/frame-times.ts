/* Searches in the sorted times at which the frames of a video begin, in microseconds. */

/**
 * Longest time before its start at which a frame can count as the nearest: just under half a frame at 30 frames a second.
 * In a screen recording, frames may be seconds apart, and the next one must not be shown that early.
 */
const MAX_LEAD_US = 16_000;

/** Returns the index of the last frame that doesn't begin after a time, or -1. */
export function findFrameBefore(frameTimesUs: readonly number[], timeUs: number): number {
  let [low, high] = [0, frameTimesUs.length];
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (frameTimesUs[middle]! <= timeUs) low = middle + 1;
    else high = middle;
  }
  return low - 1;
}

/** Returns the start of the frame that is nearest to a time. Frames from `endUs` on belong to another clip. */
export function findFrameNear(frameTimesUs: readonly number[], timeUs: number, endUs: number): number {
  // Searches from two microseconds before the cut. A rounded timestamp one microsecond too early can belong to the
  // first frame after the cut.
  const lastIndex = findFrameBefore(frameTimesUs, endUs - 2);
  const index = Math.min(findFrameBefore(frameTimesUs, timeUs), lastIndex);
  const before = frameTimesUs[index];
  const after = frameTimesUs[index + 1];
  if (before === undefined || after === undefined) return before ?? after!;
  if (index === lastIndex) return before;
  // Prefers the earlier frame by two microseconds. Halfway between two frames, rounding errors would otherwise choose
  // one of them at random.
  return after - timeUs < Math.min(timeUs - before - 2, MAX_LEAD_US) ? after : before;
}
