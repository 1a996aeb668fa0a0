import type { RecordingTimeMs } from '#contracts/base/time-axes';
import type { CursorData } from '#contracts/capture/cursor-data';
import type { CursorSettings } from '#contracts/project/cursor-settings';
import { easeOutCubic } from '../base/easing';
import { rememberFor } from '../base/remember';
import { type CursorFrameState, GONE_SCALE } from './cursor-frame-state';
import { cacheForSamples, findCutBetween, getCursorPath, getCursorPositions } from './cursor-track';

const IDLE_FADE_MS = 220;
const BOUNDARY_FADE_MS = 200;
/** Smaller movements count as the tremor of a resting hand. */
const MOVE_DISTANCE = 0.0005;
const INVISIBLE = 0.001;

const fadeTo = (presence: number, state: CursorFrameState): CursorFrameState => ({
  ...state,
  visible: state.visible && presence > INVISIBLE,
  opacity: state.opacity * presence,
  scale: state.scale * (GONE_SCALE + (1 - GONE_SCALE) * presence),
});

/**
 * Fades the cursor out from `startMs` on. If the cursor is frozen, `heldMs` is the time since then, so that a fade that
 * has begun continues.
 */
export const fadeIdleCursor = (
  state: CursorFrameState,
  timeMs: number,
  startMs: number,
  heldMs = 0,
): CursorFrameState =>
  timeMs > startMs ? fadeTo(1 - easeOutCubic((timeMs + heldMs - startMs) / IDLE_FADE_MS), state) : state;

/** For each sample of the cursor track, the index of the last one with a movement or change. */
const getLastActivity = cacheForSamples((positions): Uint32Array => {
  const lastActivity = new Uint32Array(positions.length);
  for (let index = 1; index < positions.length; index++) {
    const before = positions[index - 1]!;
    const sample = positions[index]!;
    const isActive =
      Math.abs(sample.x - before.x) > MOVE_DISTANCE ||
      Math.abs(sample.y - before.y) > MOVE_DISTANCE ||
      !sample.pressed !== !before.pressed ||
      (sample.cursorType ?? 'default') !== (before.cursorType ?? 'default');
    lastActivity[index] = isActive ? index : lastActivity[index - 1]!;
  }
  return lastActivity;
});

/** Fades out a cursor that hasn't moved for as long as the settings say. */
export const fadeRestingCursor = (
  { state, sampleIndex }: { state: CursorFrameState; sampleIndex: number },
  cursorData: CursorData,
  timeMs: RecordingTimeMs,
  settings: CursorSettings,
  heldMs: number,
): CursorFrameState => {
  if (!settings.hideWhenIdle && !settings.hideWhenTyping) return state;
  const restingSince = getCursorPositions(cursorData)[getLastActivity(cursorData)[sampleIndex]!]!.timestamp;
  const faded = [state];
  if (settings.hideWhenTyping && state.cursorType === 'text') {
    faded.push(fadeIdleCursor(state, timeMs, restingSince + 1000 * settings.hideWhenTypingSeconds, heldMs));
  }
  if (settings.hideWhenIdle) {
    faded.push(fadeIdleCursor(state, timeMs, restingSince + 1000 * settings.hideWhenIdleSeconds, heldMs));
  }
  return faded.reduce((faintest, candidate) => (candidate.opacity < faintest.opacity ? candidate : faintest));
};

interface BoundaryCrossing {
  timestamp: RecordingTimeMs;
  entered: boolean;
  /** True if the cursor's way into or out of the recorded area is unknown, because the track begins or jumps there. */
  isJump: boolean;
}

/** Indices of the cursor track's first sample and of those at which the cursor leaves or enters the recorded area. */
const getCrossingIndexes = cacheForSamples((positions): number[] => {
  const indexes: number[] = [];
  let wasOutside: boolean | null = null;
  for (let index = 0; index < positions.length; index++) {
    const isOutside = positions[index]!.outsideBounds === true;
    if (isOutside !== wasOutside) indexes.push(index);
    wasOutside = isOutside;
  }
  return indexes;
});

const getBoundaryCrossings = rememberFor((cursorData: CursorData): BoundaryCrossing[] => {
  const positions = getCursorPositions(cursorData);
  const { cuts } = getCursorPath(cursorData);
  return getCrossingIndexes(cursorData).map((index) => {
    const { timestamp, outsideBounds } = positions[index]!;
    const previous = positions[index - 1];
    const jump = previous ? findCutBetween(cuts, previous.timestamp, timestamp) : Number.NEGATIVE_INFINITY;
    return { timestamp: jump ?? timestamp, entered: outsideBounds !== true, isJump: jump !== undefined };
  });
});

/** Fades the cursor when it leaves or enters the recorded area. */
export const fadeCursorAtBoundary = (
  state: CursorFrameState,
  cursorData: CursorData,
  timeMs: RecordingTimeMs,
  heldMs: number,
): CursorFrameState => {
  const crossing = getBoundaryCrossings(cursorData).findLast(({ timestamp }) => timestamp <= timeMs);
  if (!crossing) return state;
  const share = crossing.isJump ? 1 : easeOutCubic((timeMs + heldMs - crossing.timestamp) / BOUNDARY_FADE_MS);
  const presence = crossing.entered ? share : 1 - share;
  return presence < 1 ? fadeTo(presence, state) : state;
};
