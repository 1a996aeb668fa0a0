/*
 * Turns the segments of a layout into the props of their blocks in the video row, in two steps.
 * joinEdges first walks the segments from left to right and pairs each with its corner radii.
 * describeSegmentBlock then combines one such pair with the row's state and the place of its
 * group, and works out position, insets, trim handles, label and split preview. Nothing is stored
 * between calls, so the scale, gap and covers passed together must describe the same moment. The
 * pair key defined here is shared with the slot controls, so both look up a cut in the same way.
 */
import { getCutKey } from '../../document/segment-joins';
import type { PendingSegmentTrim } from '../../editor/view-state';
import { BLOCK_RADIUS, JOINED_RADIUS } from '../blocks/block-parts';
import { getSegmentLabelMode, type VideoSegmentBlockProps } from '../blocks/video-segment-block';
import { getTrimHandles, isLabelCovered, percentToPixels, widenShortBox } from '../geometry/block-metrics';
import { getGapInsets, type RowGap } from '../geometry/block-spacing';
import { getCardReach } from '../geometry/card-placement';
import { coversPart } from '../geometry/overlay-lanes';
import { EPSILON, hasCards, type PlacedSegment, type TimelineLayout } from '../geometry/timeline-layout';
import { type Box, getSegmentBox, type TimelineScale, toPercent } from '../geometry/timeline-scale';
import { getTrimmedSeconds } from '../geometry/trim-reveal';
import type { Gesture } from '../gestures/gesture';
import type { GroupPlace } from './block-groups';

/**
 * Each of the two blocks at a cut gives up this much, so blocks of at least 16 px stand 4 px
 * apart.
 */
const SPLIT_GAP_PX = 2;

interface RowState {
  scale: TimelineScale;
  gesture: Gesture | null;
  /** Gap for which the neighbouring blocks give up space. */
  gap: RowGap | null;
  /** Boxes of the overlays and title cards that lie over the segments. */
  covers: readonly Box[];
  selectedSegmentId: string | null;
  pendingSegmentTrim: PendingSegmentTrim | null;
  /** Output time at which a split would cut. */
  splitTime: number | null;
  isSplitHovered: boolean;
}

/** Cuts that can be joined again. The key is made of the ids of both segments. */
export type JoinableCuts = Pick<ReadonlySet<string>, 'has'>;

export const getPairKey = (left: PlacedSegment, right: PlacedSegment): string =>
  getCutKey(left.segment.id, right.segment.id);

/** A segment with the corner radii of its block. Small radii show that the segment can be joined with its neighbour. */
interface JoinedSegment {
  placed: PlacedSegment;
  leftRadius: string;
  rightRadius: string;
}

/**
 * Carries each right radius over as the next segment's left radius, so both sides of a cut match.
 * With segments A, B and C where just A and B can be joined, A gets BLOCK_RADIUS and
 * JOINED_RADIUS, B gets JOINED_RADIUS and 12px, and C gets 12px and BLOCK_RADIUS.
 */
export function joinEdges({ segments }: TimelineLayout, joinableCuts: JoinableCuts): JoinedSegment[] {
  let leftRadius = BLOCK_RADIUS;
  return segments.map((placed, index) => {
    const next = segments[index + 1];
    const isJoined = next && joinableCuts.has(getPairKey(placed, next));
    const rightRadius = isJoined ? JOINED_RADIUS : next ? '12px' : BLOCK_RADIUS;
    const joined = { placed, leftRadius, rightRadius };
    leftRadius = rightRadius;
    return joined;
  });
}

export function describeSegmentBlock(
  { placed, leftRadius, rightRadius }: JoinedSegment,
  row: RowState,
  { origin, snap }: GroupPlace,
): VideoSegmentBlockProps {
  const { scale, gesture, gap, splitTime, pendingSegmentTrim } = row;
  const { layout, contentWidth } = scale;
  const { segment, index, baseline, start, end } = placed;
  const { id } = segment;
  // Matched by object identity, so the trim must hold the very PlacedSegment object that the
  // layout holds, not a copy.
  const trim = scale.trim?.placed === placed ? scale.trim : null;
  const range = trim ?? segment;
  const isSelected = id === row.selectedSegmentId;
  const isBeingDragged = gesture?.kind === 'segment-move' && gesture.id === id;

  const box = getSegmentBox(scale, placed);
  const snapped = snap(box);
  // Only the selected segment, which lies on top, is widened. Widened neighbours would cover each other's cuts.
  // It grows away from a title card, which would cover it.
  const roomEnd = hasCards(layout, index + 1) ? snapped.left + snapped.width : 100 - origin;
  // These percentages count from the group's left edge, which lies at origin, so 100 - origin is
  // the end of the timeline. During a trim the box isn't widened, because its edge has to follow
  // the trim.
  const { left, width } = isSelected && !trim ? widenShortBox(snapped, contentWidth, roomEnd) : snapped;
  const widthPx = percentToPixels(width, contentWidth);
  // An eighth per side keeps a short block visible: 8 px of width gives 1 px, and 16 px or more
  // gives the full 2 px.
  const splitGapPx = Math.min(SPLIT_GAP_PX, widthPx / 8);
  // Slot n lies before segment n, so a block asks for slot index on its left and index + 1 on its
  // right. The first and last slots are the ends of the timeline and need no split gap.
  const getInset = (slot: number, side: 'before' | 'after') => {
    if (hasCards(layout, slot)) {
      const reach = getCardReach(scale, slot);
      return reach.isOver ? 0 : percentToPixels(reach[side], contentWidth);
    }
    return slot > 0 && slot < layout.segments.length ? splitGapPx : 0;
  };
  const insets = getGapInsets(gap, id);

  const isLeftTrimmed = getTrimmedSeconds(range, baseline, 'start') > EPSILON;
  const isRightTrimmed = getTrimmedSeconds(range, baseline, 'end') > EPSILON;
  // Dividing by the speed turns source seconds into output seconds: 3 trimmed seconds at speed 2
  // take up 1.5 seconds of the timeline.
  const trimmedSeconds = trim ? getTrimmedSeconds(trim, baseline, trim.side) / placed.speed : 0;
  const labelMode = getSegmentLabelMode(widthPx, isLeftTrimmed, isRightTrimmed);
  const leftInsetPx = insets.left + getInset(index, 'after');
  const rightInsetPx = insets.right + getInset(index + 1, 'before');
  const handles = getTrimHandles(widthPx - leftInsetPx - rightInsetPx, isLeftTrimmed, isRightTrimmed);
  const pixel = 100 / contentWidth;
  // Covers are measured in percent from the start of the timeline, so the handle's pixels are
  // converted and the origin is added. With a content width of 1000 px, one pixel is 0.1 percent.
  const isCovered = (fromPx: number, handlePx: number) => {
    const handle = { left: origin + left + fromPx * pixel, width: handlePx * pixel };
    return row.covers.some((cover) => coversPart(cover, handle));
  };
  // Both comparisons are strict, so a split time exactly on an edge shows no preview. Inside, a
  // segment from 4 to 10 with a split time of 7 gets the fraction 0.5.
  const wouldSplit = splitTime !== null && splitTime > start && splitTime < end;

  return {
    id,
    number: index + 1,
    left,
    width,
    widthPx,
    leftInsetPx,
    rightInsetPx,
    leftEdgeRadius: leftRadius,
    rightEdgeRadius: rightRadius,
    seconds: range.endTime - range.startTime,
    isSelected,
    isBeingDragged,
    isLeftTrimmed,
    isRightTrimmed,
    isStartCovered: isCovered(leftInsetPx, handles.start.widthPx),
    isEndCovered: isCovered(widthPx - rightInsetPx - handles.end.widthPx, handles.end.widthPx),
    hideTrimHandles: isBeingDragged || (pendingSegmentTrim !== null && pendingSegmentTrim.segmentId !== id),
    hideLabel: isBeingDragged || isLabelCovered(box, labelMode, contentWidth, row.covers),
    trimSide: trim?.side ?? null,
    trimmedPercent: trimmedSeconds > EPSILON ? toPercent(scale, trimmedSeconds) : 0,
    splitFraction: wouldSplit ? (splitTime - start) / (end - start) : null,
    isSplitHovered: wouldSplit && row.isSplitHovered,
  };
}
