import type { FillerBlock } from '#contracts/project/filler-block';
import { MIN_BLOCK_WIDTH_PX, widenShortBox } from './block-metrics';
import type { Position } from './timeline-layout';
import { type Box, positionToBox, type TimelineScale, toPercent } from './timeline-scale';

/** Largest part of a segment's width that a title card beside it may take. */
const MAX_SHARE = 1 / 3;

interface CardReach {
  before: number;
  after: number;
  /** Whether the neighbours are too short to give up the space. The cards then lie over them. */
  isOver: boolean;
}

const getSeconds = ({ start, end }: Position): number => end - start;

/** Returns the least width of a title card, in percent of the timeline. All cards have room for it side by side. */
function getLeastWidth({ layout, contentWidth }: TimelineScale): number {
  const footageSeconds = layout.cards.reduce((rest, card) => rest - getSeconds(card), layout.effectiveDuration);
  const widest = ((footageSeconds / layout.effectiveDuration) * 100) / layout.cards.length;
  return contentWidth > 0 ? Math.min((100 * MIN_BLOCK_WIDTH_PX) / contentWidth, widest) : 0;
}

/**
 * Returns how far the title cards of a slot are drawn beyond their duration, in percent of the timeline. A short card is
 * widened, so that the user can grab it. The segments before and after give up this space and stay in reach.
 */
export function getCardReach(scale: TimelineScale, slot: number): CardReach {
  const { segments, slots } = scale.layout;
  const widthOf = (position: Position | undefined) => (position ? toPercent(scale, getSeconds(position)) : 0);
  const leastWidth = getLeastWidth(scale);
  const wanted = slots[slot]!.reduce((sum, card) => sum + Math.max(0, leastWidth - widthOf(card)), 0);
  const after = Math.min(wanted, MAX_SHARE * widthOf(segments[slot]));
  const before = wanted - after;
  const isOver = before > MAX_SHARE * widthOf(segments[slot - 1]);
  return isOver ? { before: wanted / 2, after: wanted / 2, isOver } : { before, after, isOver };
}

export interface CardBox extends Box {
  card: FillerBlock;
  /** True start of the card, in percent of the timeline. */
  start: number;
  isOver: boolean;
}

/** Returns the boxes of all title cards. None covers another, so a card may be drawn beside its true place. */
export function placeCards(scale: TimelineScale): CardBox[] {
  let end = 0;
  const boxes = scale.layout.slots.flatMap((cards, slot) => {
    if (cards.length === 0) return [];
    const { before, isOver } = getCardReach(scale, slot);
    return cards.map((placed, index): CardBox => {
      const { left: start, width: trueWidth } = positionToBox(scale, placed);
      const left = Math.max(end, index === 0 ? start - before : 0);
      const width = Math.max(trueWidth, getLeastWidth(scale));
      end = left + width;
      return { card: placed.card, start, left, width, isOver };
    });
  });
  let limit = 100;
  for (const box of boxes.toReversed()) {
    box.left = Math.min(box.left, limit - box.width);
    limit = box.left;
  }
  return boxes;
}

/** Returns where an overlay is drawn: beside the title cards, which would cover it, and wide enough to be grabbed. */
export function placeBesideCards(box: Box, cards: readonly CardBox[], contentWidth: number): Box {
  const previous = cards.findLast(({ start }) => start <= box.left);
  const end = cards.find(({ start }) => start > box.left)?.left ?? 100;
  const left = previous ? Math.max(box.left, previous.left + previous.width) : box.left;
  const width = Math.max(0, Math.min(box.left + box.width, end) - left);
  return widenShortBox({ left, width }, contentWidth, end);
}
