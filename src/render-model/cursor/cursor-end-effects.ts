import type { OutputTimeMs, RecordingTimeMs } from '#contracts/base/time-axes';
import type { CursorSettings } from '#contracts/project/cursor-settings';
import { easeCursorLoopMotion } from '../base/easing';
import { clamp, isFiniteNumber, lerp } from '../base/numbers';
import { distanceBetween, mix } from '../base/vectors';
import { fadeIdleCursor } from './cursor-fades';
import type { CursorFrameState } from './cursor-frame-state';

/** A way this long, in fractions of the frame, takes the longest glide. */
const LONG_WAY = 0.35;
const SHORTEST_GLIDE_MS = 300;
const LONGEST_GLIDE_MS = 700;

/**
 * When the cursor's loop and freeze begin and end in the finished video, and the moments of the track at which they
 * begin.
 */
export interface CursorEndEffectTiming {
  currentTimeMs: OutputTimeMs;
  /** When the last segment ends. */
  endTimeMs: OutputTimeMs;
  loopStartTimeMs: OutputTimeMs;
  loopStartCursorTimeMs: RecordingTimeMs;
  freezeStartTimeMs: OutputTimeMs;
  freezeStartCursorTimeMs: RecordingTimeMs;
}

/** What a frame knows about the cursor's loop and freeze. */
export interface CursorEndEffects {
  /** The moment that the cursor returns to at the end of a loop; without one, the start of its track. */
  cursorLoopTargetMs?: RecordingTimeMs | undefined;
  /** Without one, both count back from the end of the cursor track. */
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

/** The cursor while it glides back to its start or stands still at the end; null before either. */
export const getCursorEndEffect = (input: EndEffectInput): CursorFrameState | null => {
  const { timeMs, firstTimeMs, lastTimeMs, settings, readCursor } = input;
  const timing = timingKeys.every((key) => isFiniteNumber(input.timing?.[key])) ? input.timing : undefined;
  const now: number = timing?.currentTimeMs ?? timeMs;
  const end = timing ? Math.max(firstTimeMs, timing.endTimeMs) : (lastTimeMs as number);
  const countBack = (seconds: number): number => Math.max(firstTimeMs, end - 1000 * seconds);

  const rest = (cursorTimeMs: RecordingTimeMs, sinceMs: number): CursorFrameState => {
    const state = readCursor(cursorTimeMs, now - sinceMs);
    return settings.hideWhenIdle ? fadeIdleCursor(state, now, sinceMs + 1000 * settings.hideWhenIdleSeconds) : state;
  };

  const loopStart = timing?.loopStartTimeMs ?? countBack(settings.loopSeconds);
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

  const freezeStart = timing?.freezeStartTimeMs ?? countBack(settings.freezeSeconds);
  if (settings.freezeAtEnd && now >= freezeStart) {
    return rest(timing?.freezeStartCursorTimeMs ?? freezeStart, freezeStart);
  }
  return null;
};
