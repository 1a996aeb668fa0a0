import type { SegmentMoveTarget } from './drop-targets';
import type { TimelineLayout } from './timeline-layout';

const MOVE_GAP_PX = 44;

/** A gap in the video row. Each neighbouring block gives up `stepPx` pixels for it. */
export interface RowGap {
  /** Id of the segment or title card before the gap. */
  leftId: string | undefined;
  rightId: string | undefined;
  stepPx: number;
}

/** Returns the gap that opens where a title card can be added or dropped. */
export function getSlotGap({ segments, slots }: TimelineLayout, slot: number, stepPx: number): RowGap {
  if (slot === 0) return { leftId: undefined, rightId: slots[0]?.[0]?.card.id ?? segments[0]?.segment.id, stepPx };
  return {
    leftId: slots[slot]?.at(-1)?.card.id ?? segments[slot - 1]?.segment.id,
    rightId: segments[slot]?.segment.id,
    stepPx,
  };
}

/** Returns the gap where a moved segment would land, with its time. Null if the segment would stay in place. */
export function getMoveGap(layout: TimelineLayout, id: string, target: SegmentMoveTarget) {
  const { segments, segmentsById, cards } = layout;
  const endOf = (leftId: string, time: number) => ({ leftId, rightId: undefined, stepPx: MOVE_GAP_PX, time });
  const startOf = (rightId: string, time: number) => ({ leftId: undefined, rightId, stepPx: MOVE_GAP_PX, time });

  const anchor = cards.find(({ card }) => card.id === (target.afterFillerId ?? target.beforeFillerId));
  if (anchor && target.afterFillerId) return endOf(anchor.card.id, anchor.end);
  if (anchor) {
    const before = segments[anchor.card.sequenceIndex - 1];
    return before ? endOf(before.segment.id, before.end) : startOf(anchor.card.id, anchor.start);
  }

  const ownIndex = segmentsById.get(id)?.index;
  if (ownIndex === undefined || ownIndex === target.toIndex) return null;
  const before = segments[target.toIndex < ownIndex ? target.toIndex - 1 : target.toIndex];
  return before ? endOf(before.segment.id, before.end) : startOf(segments[0]!.segment.id, segments[0]!.start);
}

/** Returns the pixels that a block gives up to a gap at each end. */
export const getGapInsets = (gap: RowGap | null, id: string) => ({
  left: gap?.rightId === id ? gap.stepPx : 0,
  right: gap?.leftId === id ? gap.stepPx : 0,
});
