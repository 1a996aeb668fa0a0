/*
 * Counts seconds of footage without the gaps that cuts leave. What lies over the footage goes on over a cut, and only
 * the ends of a stretch limit it. To place, move or measure something, convert its range with `findParts`, change the
 * part within its `stretch`, and convert it back with `toTime`.
 *
 * At a cut or title card, one moment of footage is two moments of video: the start of a range means the later clip, the
 * end of a range the earlier one.
 */
import type { FootageTime } from '#contracts/base/time-axes';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clamp } from '../base/numbers';
import { firstIndexWhere } from '../base/search';
import { findOverlapping, type Span } from './timeline-spans';
import { TIME_TOLERANCE_SECONDS } from './timeline-time';

/** Part of a range that lies in one stretch of footage. */
export interface FootagePart extends Span<FootageTime> {
  stretch: Span<FootageTime>;
}

export interface FootageMap<Time extends number> {
  /** The stretches in playing order. Each begins where the previous one ends. */
  stretches: readonly Span<FootageTime>[];
  /** Returns the footage in a range, one part for each stretch, in playing order. A range in a gap has none. */
  findParts(range: Span<Time>): FootagePart[];
  /** Returns the footage at a moment. In a gap, that is the start of the next piece. */
  toFootage(time: Time): FootageTime;
  /** Returns the range that begins and ends with the given footage. It may contain gaps. */
  toTime(footage: Span<FootageTime>): Span<Time>;
}

/**
 * Groups segments into stretches, which nothing may cross. They end at title cards, and before each segment that
 * `isBorder` names. The segments must be in playing order.
 */
export function divideIntoStretches<Time extends number>(
  segments: readonly VideoSegment[],
  cards: readonly Pick<FillerBlock, 'sequenceIndex'>[],
  getRange: (segment: VideoSegment) => Span<Time>,
  isBorder: (before: VideoSegment, after: VideoSegment) => boolean = () => false,
): Span<Time>[][] {
  const cardSlots = new Set(cards.map(({ sequenceIndex }) => sequenceIndex));
  const stretches: Span<Time>[][] = [];
  segments.forEach((segment, slot) => {
    const before = segments[slot - 1];
    if (!before || cardSlots.has(slot) || isBorder(before, segment)) stretches.push([]);
    stretches.at(-1)!.push(getRange(segment));
  });
  return stretches;
}

/**
 * Creates the map for stretches in playing order. Each lists its pieces of footage, which must be in playing order and
 * in the order of time. The stretches themselves may be in any order of time.
 */
export function createFootageMap<Time extends number>(stretches: readonly (readonly Span<Time>[])[]): FootageMap<Time> {
  let played = 0;
  const placed = stretches.map((pieces) => {
    const startTime: FootageTime = played;
    const placedPieces = pieces.map(({ startTime, endTime }) => {
      const from = played;
      played += endTime - startTime;
      return { startTime, endTime, from, to: played };
    });
    return { stretch: { startTime, endTime: played as FootageTime }, pieces: placedPieces };
  });
  const inPlayingOrder = placed.flatMap(({ pieces }) => pieces);
  const inTimeOrder = [...inPlayingOrder].sort((a, b) => a.startTime - b.startTime);

  return {
    stretches: placed.map(({ stretch }) => stretch),

    findParts: (range) =>
      placed.flatMap(({ stretch, pieces }) => {
        const covered = findOverlapping(pieces, range);
        const [first, last] = [covered[0], covered.at(-1)];
        if (!first || !last) return [];
        const startTime = first.from + Math.max(0, range.startTime - first.startTime);
        const endTime = last.to - Math.max(0, last.endTime - range.endTime);
        return [{ stretch, startTime, endTime }];
      }),

    toFootage(time) {
      const next = inTimeOrder[firstIndexWhere(inTimeOrder, ({ endTime }) => time < endTime - TIME_TOLERANCE_SECONDS)];
      return next ? next.from + Math.max(0, time - next.startTime) : (inTimeOrder.at(-1)?.to ?? 0);
    },

    toTime({ startTime, endTime }) {
      const firstIndex = firstIndexWhere(inPlayingOrder, ({ to }) => startTime < to - TIME_TOLERANCE_SECONDS);
      const lastIndex = firstIndexWhere(inPlayingOrder, ({ from }) => endTime <= from + TIME_TOLERANCE_SECONDS) - 1;
      const first = inPlayingOrder[firstIndex] ?? inPlayingOrder.at(-1);
      const last = inPlayingOrder[lastIndex] ?? inPlayingOrder[0];
      const toTimeWithin = (piece: typeof first, footage: FootageTime) =>
        (piece ? piece.startTime + clamp(footage - piece.from, 0, piece.to - piece.from) : 0) as Time;
      return { startTime: toTimeWithin(first, startTime), endTime: toTimeWithin(last, endTime) };
    },
  };
}

/** Returns how many seconds of footage are in a range. */
export const measureFootage = <Time extends number>({ findParts }: FootageMap<Time>, range: Span<Time>): number =>
  findParts(range).reduce((seconds, { startTime, endTime }) => seconds + endTime - startTime, 0);
