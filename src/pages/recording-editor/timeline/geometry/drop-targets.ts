import { clamp } from '#render-model/base/numbers';
import { getSlotBoundaryTime } from './timeline-layout';
import { pixelsToSeconds, type TimelineScale } from './timeline-scale';

const FILLER_DROP_SNAP_PX = 96;
const CARD_REACH_PX = 32;

export interface SegmentMoveTarget {
  /** New index of the moved segment among the other segments. */
  toIndex: number;
  beforeFillerId?: string;
  afterFillerId?: string;
}

/** Returns the slot (place between segments) for a title card dropped at a point, or null if none is near. */
export function findFillerDropSlot(scale: TimelineScale, offsetPx: number): number | null {
  const { layout } = scale;
  if (layout.segments.length === 0 || scale.contentWidth <= 0) return null;
  const time = pixelsToSeconds(scale, offsetPx);
  const distances = layout.slots.map((_, slot) => Math.abs(getSlotBoundaryTime(layout, slot) - time));
  const nearest = Math.min(...distances);
  return nearest <= pixelsToSeconds(scale, FILLER_DROP_SNAP_PX) ? distances.indexOf(nearest) : null;
}

/** Returns where a segment would land if it were dropped at a point of the timeline. */
export function getSegmentDropTarget(scale: TimelineScale, id: string, offsetPx: number): SegmentMoveTarget | null {
  const { segments, segmentsById, cards, effectiveDuration } = scale.layout;
  const moved = segmentsById.get(id);
  if (!moved || scale.contentWidth <= 0) return null;
  const time = clamp(pixelsToSeconds(scale, offsetPx), 0, effectiveDuration);
  const reach = pixelsToSeconds(scale, CARD_REACH_PX);

  const anchor = cards.find(({ start, end }) => time >= start - reach && time <= end + reach);
  if (anchor) {
    const { id: cardId, sequenceIndex } = anchor.card;
    const toIndex = moved.index < sequenceIndex ? sequenceIndex - 1 : sequenceIndex;
    const isAfter = time >= (anchor.start + anchor.end) / 2;
    return isAfter ? { toIndex, afterFillerId: cardId } : { toIndex, beforeFillerId: cardId };
  }
  return { toIndex: segments.filter((other) => other !== moved && (other.start + other.end) / 2 <= time).length };
}
