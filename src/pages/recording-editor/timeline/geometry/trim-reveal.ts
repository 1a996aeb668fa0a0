import type { Span } from '#render-model/timeline/timeline-spans';
import type { Side } from '../timeline-parts';
import { EPSILON } from './timeline-layout';

/**
 * Hidden footage that is revealed while the user drags an edge that was trimmed before. The row grows by its length, so
 * that the edge can be dragged back over it.
 */
export interface TrimGhostReveal {
  side: Side;
  /** Output time at which the hidden footage is inserted. */
  insertionTime: number;
  revealDuration: number;
}

/** Returns the seconds that are trimmed off one side of a range, compared with its untrimmed length. */
export const getTrimmedSeconds = (range: Span, baseline: Span, side: Side): number =>
  Math.max(0, side === 'start' ? range.startTime - baseline.startTime : baseline.endTime - range.endTime);

export function shiftTime(reveal: TrimGhostReveal | null, time: number): number {
  if (!reveal) return time;
  const { side, insertionTime, revealDuration } = reveal;
  const isBehind = side === 'start' ? time > insertionTime + EPSILON : time >= insertionTime - EPSILON;
  return isBehind ? time + revealDuration : time;
}

export function unshiftTime(reveal: TrimGhostReveal | null, time: number): number {
  if (!reveal || time <= reveal.insertionTime) return time;
  return Math.max(reveal.insertionTime, time - reveal.revealDuration);
}

/** Returns how far a whole range moves because of the revealed footage. */
export function getShift(reveal: TrimGhostReveal | null, start: number, isTrimmed = false): number {
  const moves = reveal && ((isTrimmed && reveal.side === 'start') || start >= reveal.insertionTime - EPSILON);
  return moves ? reveal.revealDuration : 0;
}
