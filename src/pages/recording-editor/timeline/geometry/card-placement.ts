import type { FillerBlock } from '#contracts/project/filler-block';
import { MIN_BLOCK_WIDTH_PX } from './block-metrics';
import type { Position } from './timeline-layout';
import { type Box, positionToBox, type TimelineScale, toPercent } from './timeline-scale';

/** Largest part of a segment's width that a title card beside it may take. */
const MAX_SHARE = 1 / 3;

/**
 * Returns how far the title cards of a slot are drawn beyond their duration, in percent of the timeline. A short card is
 * widened, so that the user can grab it. The segments before and after give up this space and stay in reach.
 */
export function getCardReach(scale: TimelineScale, slot: number): { before: number; after: number } {
  const { layout, contentWidth } = scale;
  const cards = layout.slots[slot];
  if (!cards?.length || contentWidth <= 0) return { before: 0, after: 0 };
  const widthOf = ({ start, end }: Position) => toPercent(scale, end - start);
  const missingOf = (card: Position) => Math.max(0, (100 * MIN_BLOCK_WIDTH_PX) / contentWidth - widthOf(card));
  const [previous, next] = [layout.segments[slot - 1], layout.segments[slot]];
  const after = next ? Math.min(missingOf(cards.at(-1)!), MAX_SHARE * widthOf(next)) : 0;
  const missingBefore = missingOf(cards[0]!) - (cards.length === 1 ? after : 0);
  return { before: previous ? Math.min(missingBefore, MAX_SHARE * widthOf(previous)) : 0, after };
}

export interface CardBox extends Box {
  card: FillerBlock;
  /** True start of the card, in percent of the timeline. */
  start: number;
}

/** Returns the boxes of all title cards. */
export function placeCards(scale: TimelineScale): CardBox[] {
  return scale.layout.slots.flatMap((cards, slot) => {
    const reach = getCardReach(scale, slot);
    return cards.map((placed, index) => {
      const { left, width } = positionToBox(scale, placed);
      const before = index === 0 ? reach.before : 0;
      const after = index === cards.length - 1 ? reach.after : 0;
      return { card: placed.card, start: left, left: left - before, width: before + width + after };
    });
  });
}
