import type { Span } from '#render-model/timeline/timeline-spans';
import type { Side } from '../timeline-parts';
import { EPSILON } from './timeline-layout';

/**
 * While an edge that was trimmed before is dragged, its row stretches by the hidden part,
 * so that the edge can be dragged back out over it.
 */
export interface TrimGhostReveal {
  side: Side;
  /** Where the hidden part is inserted, in output time. */
  insertionTime: number;
  revealDuration: number;
}

/** How much of its baseline a range lacks on one side. */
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

/** How far a range moves as a whole. */
export function getShift(reveal: TrimGhostReveal | null, start: number, isTrimmed = false): number {
  const moves = reveal && ((isTrimmed && reveal.side === 'start') || start >= reveal.insertionTime - EPSILON);
  return moves ? reveal.revealDuration : 0;
}
