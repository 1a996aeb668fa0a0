import type { VideoSegment } from '#contracts/project/video-segment';
import { firstIndexWhere } from '../base/search';
import { type CursorFrameState, GONE_SCALE } from './cursor-frame-state';

const TRANSITION_MS = 220;

export interface CursorVisibilityTransition {
  hidden: boolean;
  transitionType: 'hide' | 'show' | null;
  /** Time at which the cursor starts to fade, measured like the requested time. */
  transitionStartTimeMs: number | null;
}

const settled = (hidden: boolean): CursorVisibilityTransition => ({
  hidden,
  transitionType: null,
  transitionStartTimeMs: null,
});

/**
 * Whether the cursor is hidden in the segment at a time, and whether it is just fading. There is no fade where a
 * segment starts with other footage, because the fading cursor would never have been there.
 */
export const getCursorSegmentVisibilityTransition = (
  segments: readonly VideoSegment[],
  hiddenSegmentIds: ReadonlySet<string>,
  timeMs: number,
  segmentStartMs: (segment: VideoSegment) => number = ({ startTime }) => 1000 * startTime,
  continuesFootage: (index: number) => boolean = () => true,
): CursorVisibilityTransition => {
  if (segments.length === 0 || hiddenSegmentIds.size === 0) return settled(false);
  const seconds = timeMs / 1000;
  const end = segments.at(-1)!.endTime;
  const index = firstIndexWhere(segments, ({ endTime }) => seconds < endTime || (seconds === end && endTime === end));
  const segment = segments[index];
  if (!segment || seconds < segment.startTime) return settled(false);
  const hidden = hiddenSegmentIds.has(segment.id);
  const before = segments[index - 1];
  if (!before || hidden === hiddenSegmentIds.has(before.id) || !continuesFootage(index)) return settled(hidden);
  return { hidden, transitionType: hidden ? 'hide' : 'show', transitionStartTimeMs: segmentStartMs(segment) };
};

export const applyCursorSegmentVisibilityTransition = (
  state: CursorFrameState,
  timeMs: number,
  { hidden, transitionType, transitionStartTimeMs }: CursorVisibilityTransition,
): CursorFrameState => {
  const elapsed = transitionStartTimeMs === null ? Number.NaN : timeMs - transitionStartTimeMs;
  const isChanging = transitionType !== null && elapsed >= 0 && elapsed < TRANSITION_MS;
  const eased = (elapsed / TRANSITION_MS) ** 3;
  if (hidden) {
    if (!isChanging) return { ...state, visible: false, opacity: 0, scale: state.scale * GONE_SCALE };
    const scale = state.scale * (1 - (1 - GONE_SCALE) * eased);
    return { ...state, visible: true, opacity: state.opacity * (1 - eased), scale };
  }
  if (!isChanging) return state;
  return {
    ...state,
    opacity: state.opacity * eased,
    scale: state.scale * (GONE_SCALE + (1 - GONE_SCALE) * eased),
  };
};
