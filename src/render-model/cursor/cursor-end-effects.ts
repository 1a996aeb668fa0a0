import type { OutputTimeMs, RecordingTimeMs } from '#contracts/base/time-axes';
import type { CursorSettings } from '#contracts/project/cursor-settings';
import { easeCursorLoopMotion } from '../base/easing';
import { clamp, isFiniteNumber, lerp } from '../base/numbers';
import { distanceBetween, mix } from '../base/vectors';
import { fadeIdleCursor } from './cursor-fades';
import type { CursorFrameState } from './cursor-frame-state';

/** Distance in fractions of the frame from which on the cursor's return to its start takes the longest time. */
const LONG_WAY = 0.35;
const SHORTEST_GLIDE_MS = 300;
const LONGEST_GLIDE_MS = 700;

/**
 * Times in the finished video at which the cursor's return to its start and its freeze begin and end, and the matching
 * times of the cursor track.
 */
export interface CursorEndEffectTiming {
  currentTimeMs: OutputTimeMs;
  /** End of the last segment. */
  endTimeMs: OutputTimeMs;
  loopStartTimeMs: OutputTimeMs;
  loopStartCursorTimeMs: RecordingTimeMs;
  freezeStartTimeMs: OutputTimeMs;
  freezeStartCursorTimeMs: RecordingTimeMs;
}

/** Data for a frame about the cursor's return to its start and its freeze at the end. */
export interface CursorEndEffects {
  /** Time in the cursor track to whose position the cursor returns; by default the track's start. */
  cursorLoopTargetMs?: RecordingTimeMs | undefined;
  /**
   * Times at which the cursor returns to its start and freezes. Without them, both are counted back from the end of the
   * cursor track.
   */
  cursorEndEffectTiming?: CursorEndEffectTiming | null;
}

const timingKeys = [
  'currentTimeMs',
  'endTimeMs',
  'loopStartTimeMs',
  'loopStartCursorTimeMs',
  'freezeStartTimeMs',
  'freezeStartCursorTimeMs',
] as const;

interface EndEffectInput {
  timeMs: RecordingTimeMs;
  firstTimeMs: RecordingTimeMs;
  lastTimeMs: RecordingTimeMs;
  loopTargetTimeMs: RecordingTimeMs | undefined;
  timing: CursorEndEffectTiming | null | undefined;
  settings: CursorSettings;
  readCursor: (timeMs: RecordingTimeMs, heldMs?: number) => CursorFrameState;
}

/** Returns the cursor while it returns to its start or is frozen; null before that. */
export const getCursorEndEffect = (input: EndEffectInput): CursorFrameState | null => {
  const { timeMs, firstTimeMs, lastTimeMs, settings, readCursor } = input;
  const timing = timingKeys.every((key) => isFiniteNumber(input.timing?.[key])) ? input.timing : undefined;
  const now: number = timing?.currentTimeMs ?? timeMs;
  const end = timing ? Math.max(firstTimeMs, timing.endTimeMs) : (lastTimeMs as number);
  const getTimeBeforeEnd = (seconds: number): number => Math.max(firstTimeMs, end - 1000 * seconds);

  const rest = (cursorTimeMs: RecordingTimeMs, sinceMs: number): CursorFrameState => {
    const state = readCursor(cursorTimeMs, now - sinceMs);
    return settings.hideWhenIdle ? fadeIdleCursor(state, now, sinceMs + 1000 * settings.hideWhenIdleSeconds) : state;
  };

  const loopStart = timing?.loopStartTimeMs ?? getTimeBeforeEnd(settings.loopSeconds);
  if (settings.loopCursorPosition && now >= loopStart) {
    const from = readCursor(timing?.loopStartCursorTimeMs ?? loopStart);
    const wanted = isFiniteNumber(input.loopTargetTimeMs) ? input.loopTargetTimeMs : firstTimeMs;
    const target = clamp(wanted, firstTimeMs, lastTimeMs);
    const to = readCursor(target);
    const way = Math.min(1, distanceBetween(from, to) / LONG_WAY);
    const arrival = Math.min(end, loopStart + lerp(SHORTEST_GLIDE_MS, LONGEST_GLIDE_MS, way));
    if (now >= arrival) return rest(target, arrival);
    const share = easeCursorLoopMotion((now - loopStart) / (arrival - loopStart));
    return {
      ...mix(from, to, share),
      pressed: false,
      visible: from.visible || to.visible,
      cursorType: to.cursorType,
      opacity: lerp(from.opacity, to.opacity, share),
      scale: lerp(from.scale, to.scale, share),
    };
  }

  const freezeStart = timing?.freezeStartTimeMs ?? getTimeBeforeEnd(settings.freezeSeconds);
  if (settings.freezeAtEnd && now >= freezeStart) {
    return rest(timing?.freezeStartCursorTimeMs ?? freezeStart, freezeStart);
  }
  return null;
};
