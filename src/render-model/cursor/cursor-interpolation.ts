/*
 * Works out how the cursor looks at one moment of its recorded track. The nearest samples give a
 * raw state, from a cut, the smoothed path or a straight mix; the fades for resting and for
 * leaving the area are then applied to it in turn. End effects come first and get this whole
 * reading as a callback, so that they can ask for other moments than the requested one.
 */
import type { Point } from '#contracts/base/geometry';
import type { RecordingTimeMs } from '#contracts/base/time-axes';
import type { CursorData } from '#contracts/capture/cursor-data';
import type { CursorSettings } from '#contracts/project/cursor-settings';
import { mix } from '../base/vectors';
import { type CursorEndEffects, getCursorEndEffect } from './cursor-end-effects';
import { fadeCursorAtBoundary, fadeRestingCursor } from './cursor-fades';
import { type CursorFrameState, HIDDEN_CURSOR } from './cursor-frame-state';
import { getClickScale } from './cursor-presses';
import { getSmoothedTrack } from './cursor-smoothing';
import { findCutBetween, findLastAtOrBefore, getCursorPath, getCursorPositions, readCursorPath } from './cursor-track';

/** Reads the cursor's position at a time of its track, and finds the sample with its shape and button state. */
const readTrack = (
  cursorData: CursorData,
  timeMs: RecordingTimeMs,
  settings: CursorSettings,
): { state: CursorFrameState; sampleIndex: number } => {
  const positions = getCursorPositions(cursorData);
  // Only the place can be interpolated. Button and shape belong to a single sample and change in
  // steps.
  const toMoment = (sampleIndex: number, place: Point = positions[sampleIndex]!) => ({
    state: {
      x: place.x,
      y: place.y,
      pressed: Boolean(positions[sampleIndex]!.pressed),
      visible: true,
      cursorType: positions[sampleIndex]!.cursorType ?? 'default',
      opacity: 1,
      scale: settings.clickEffect ? getClickScale(cursorData, timeMs) : 1,
    },
    sampleIndex,
  });

  const { times, cuts } = getCursorPath(cursorData);
  // The index found in `times` is used for `positions` too, so both must have the same order and
  // length.
  const found = findLastAtOrBefore(times, timeMs);
  const before = positions[found];
  const after = positions[found + 1];
  // Before the first sample, the cursor waits at its place. This needs a track that isn't empty,
  // which getCursorAtTime ensures.
  if (!before) return toMoment(0);
  if (!after) return toMoment(found);
  const cut = findCutBetween(cuts, before.timestamp, after.timestamp);
  // Must come before smoothing and mixing, which would draw a glide across the cut. From the cut
  // on, the next sample is shown early, but the index remains that of the last sample reached.
  if (cut !== undefined) return timeMs < cut ? toMoment(found) : { ...toMoment(found + 1), sampleIndex: found };

  const smoothed = settings.smoothing > 0 ? getSmoothedTrack(cursorData, settings) : null;
  if (smoothed) return toMoment(found, readCursorPath(smoothed.path, timeMs));
  // The next sample is later than the requested time, so the divisor is positive and the share
  // stays below 1.
  const share = (timeMs - before.timestamp) / (after.timestamp - before.timestamp);
  return toMoment(found, mix(before, after, share));
};

/** Returns the cursor's position and look at a time of its track. */
export const getCursorAtTime = (
  cursorData: CursorData,
  timeMs: RecordingTimeMs,
  settings: CursorSettings,
  { cursorLoopTargetMs, cursorEndEffectTiming }: CursorEndEffects = {},
): CursorFrameState => {
  const positions = getCursorPositions(cursorData);
  const first = positions[0];
  const last = positions.at(-1);
  // Returns a copy, so that no caller shares the constant.
  if (settings.mode === 'disable' || !first || !last) return { ...HIDDEN_CURSOR };

  /** Returns the cursor at a time of its track. `heldMs` is the time for which it has been frozen. */
  const readCursor = (time: RecordingTimeMs, heldMs = 0): CursorFrameState => {
    const resting = fadeRestingCursor(readTrack(cursorData, time, settings), cursorData, time, settings, heldMs);
    return fadeCursorAtBoundary(resting, cursorData, time, heldMs);
  };
  const endEffect = getCursorEndEffect({
    timeMs,
    firstTimeMs: first.timestamp,
    lastTimeMs: last.timestamp,
    loopTargetTimeMs: cursorLoopTargetMs,
    timing: cursorEndEffectTiming,
    settings,
    readCursor,
  });
  // Without an active end effect, the requested time is read directly.
  return endEffect ?? readCursor(timeMs);
};
