/*
 * Draws the video row: segment blocks, overlays, title cards, and the controls between segments.
 * The scale is the main input; cards are placed from it first, overlays are placed beside the
 * cards, and both then serve as covers when the segment blocks are described. Dragging and
 * hovering share one gap value, which makes the blocks next to it give up space. The hovered gap
 * is local state of this row, set by SlotControls and cleared by gestures and edits.
 */
import { memo, useEffect, useLayoutEffect, useMemo, useState } from 'react';
import { getConnectableCuts } from '../../document/segment-joins';
import type { Editor } from '../../editor/editor';
import { useDocument, usePlayback, useShallowEditorState } from '../../editor/use-editor-state';
import { TimelineOverlayBlock } from '../blocks/timeline-overlay-block';
import { TitleCardBlock } from '../blocks/title-card-block';
import { VideoSegmentBlock } from '../blocks/video-segment-block';
import { percentToPixels } from '../geometry/block-metrics';
import { getGapInsets, getMoveGap, getSlotGap, type RowGap } from '../geometry/block-spacing';
import { placeCards } from '../geometry/card-placement';
import { isSameSegment } from '../geometry/timeline-layout';
import { type TimelineScale, timeToPercent } from '../geometry/timeline-scale';
import type { Gesture } from '../gestures/gesture';
import { getRulerTime } from '../playhead/use-playhead-times';
import { useLastValue } from '../use-last-value';
import { useRenderMetric } from '../use-render-metric';
import { BlockGroups } from './block-groups';
import styles from './rows.module.css';
import { describeSegmentBlock, type JoinableCuts, joinEdges } from './segment-block-inputs';
import { type GapHover, getGapHitWidth, SlotControls } from './slot-controls';
import { TrackRow } from './track-row';
import { useOverlayBlocks } from './use-overlay-blocks';

/**
 * Reached at a card width of 48 px, since a margin takes at most an eighth of the card.
 */
const WIDEST_CARD_MARGIN_PX = 6;
/**
 * Step while the pointer has just entered a gap. It grows to OPEN_STEP_PX once the gap is
 * expanded.
 */
const HOVERED_STEP_PX = 7.5;
const OPEN_STEP_PX = 40;
const EXPAND_DELAY_MS = 600;

interface VideoRowProps {
  editor: Editor;
  scale: TimelineScale;
  restingScale: TimelineScale;
  /** Current gesture, if this row has to draw it. */
  gesture: Gesture | null;
  /**
   * True during any gesture, including those that this row doesn't receive, so that an open gap
   * closes for them as well.
   */
  isBusy: boolean;
  isSplitHovered: boolean;
}

/** Returns the cuts that can be joined. A segment whose trim awaits confirmation can't be. */
function useJoinableCuts(editor: Editor, trimmedId: string | undefined): JoinableCuts {
  // A cut is dropped if either of its segments has the pending trim. Without one, the set from the
  // document is passed on as it is, which keeps its identity for the memos that depend on it.
  const cuts = useDocument(editor, getConnectableCuts);
  return useMemo(
    () =>
      trimmedId === undefined
        ? cuts
        : new Map([...cuts].filter(([, { segments }]) => segments.every(({ id }) => id !== trimmedId))),
    [cuts, trimmedId],
  );
}

/** Opens a gap after the pointer has rested on it for a moment. Any gesture or edit closes the gap. */
function useGapHover(scale: TimelineScale, isBusy: boolean) {
  const { layout } = scale;
  const [hover, setHover] = useState<GapHover | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a gap that an edit removes gets no event when the pointer leaves
  useLayoutEffect(() => setHover(null), [layout]);
  // The control of a gap is also removed when the timeline shrinks.
  if (hover && (isBusy || getGapHitWidth(scale, hover.slot) === null)) setHover(null);
  // Each new hover value cancels the timer of the previous one, so leaving the gap within 600 ms
  // never expands it. Keyboard focus delivers a hover that is already expanded and needs no timer.
  useEffect(() => {
    if (!hover || hover.isExpanded) return;
    const timer = setTimeout(() => setHover({ ...hover, isExpanded: true }), EXPAND_DELAY_MS);
    return () => clearTimeout(timer);
  }, [hover]);
  return [hover, setHover] as const;
}

/**
 * The order of the steps matters: overlays need the placed cards, and the covers need both. The
 * elements follow in the order segments, overlays, cards, controls, and last the shield that is
 * present while a trim awaits confirmation.
 */
export const VideoRow = memo(function VideoRow(props: VideoRowProps) {
  const { editor, scale, gesture, isSplitHovered } = props;
  const { layout, contentWidth } = scale;
  const selected = useShallowEditorState(editor, ({ selection, view }) => ({
    selectedSegmentId: selection.selectedSegmentId,
    selectedFillerBlockId: selection.selectedFillerBlockId,
    pendingSegmentTrim: view.pendingSegmentTrim,
  }));
  const { selectedSegmentId, pendingSegmentTrim } = selected;
  const joinableCuts = useJoinableCuts(editor, pendingSegmentTrim?.segmentId);
  // Unless the split button is hovered, the selector yields a constant null, so a moving playhead
  // doesn't make it report changes.
  const splitTime = useLastValue(
    usePlayback(editor, (snapshot) => (isSplitHovered ? getRulerTime(editor.getTimeMaps(), snapshot) : null)),
  );
  const [hover, setHover] = useGapHover(scale, props.isBusy);
  // Memoized because useOverlayBlocks depends on the identity of this array. A new one on each
  // render would assign the lanes again each time.
  const cardBlocks = useMemo(() => placeCards(scale), [scale]);
  const overlayBlocks = useOverlayBlocks(editor, scale, gesture, cardBlocks);
  useRenderMetric({ selection: [selected], 'timeline-data': [layout] });

  const dropSlot = gesture?.kind === 'card-drag' ? gesture.slot : null;
  // Describes where a moved segment would land. It sets both the gap and the position of the drop
  // mark.
  const moveGap = gesture?.kind === 'segment-move' ? getMoveGap(layout, gesture.id, gesture.target) : null;
  let gap: RowGap | null = moveGap;
  // Compared with null because slot 0, before the first segment, is a valid target. A dragged card
  // opens its gap fully at once, without the hover step.
  if (dropSlot !== null) gap = getSlotGap(layout, dropSlot, OPEN_STEP_PX);
  else if (hover) gap = getSlotGap(layout, hover.slot, hover.isExpanded ? OPEN_STEP_PX : HOVERED_STEP_PX);

  // Slots are numbered from 0 to the number of segments, so three segments have slots 0 to 3 and
  // slot 3 follows the last one.
  const lastSlot = layout.segments.length;
  const segments = useMemo(() => joinEdges(layout, joinableCuts), [layout, joinableCuts]);
  // True if title cards, overlays or the preview of a split can change the blocks. Any change of the layout must then
  // count.
  const isMixed = layout.cards.length > 0 || overlayBlocks.length > 0 || isSplitHovered;

  // Cards that aren't over segments have their own space in the row and hide nothing, so they are
  // left out.
  const covers = [...overlayBlocks, ...cardBlocks.filter(({ isOver }) => isOver)];
  // This object is new on each render. When describeSegmentBlock starts to read another value from
  // it, the layout or look list given to BlockGroups should reflect that value too.
  const row = { ...selected, scale, gesture, gap, covers, splitTime, isSplitHovered };
  return (
    <TrackRow track="video">
      {moveGap && (
        <div
          className={styles.dropMark}
          style={{ left: `${timeToPercent(scale, moveGap.time)}%`, marginLeft: moveGap.leftId ? -moveGap.stepPx : 0 }}
        />
      )}
      <BlockGroups
        Block={VideoSegmentBlock}
        items={segments}
        contentWidth={contentWidth}
        getLeft={({ placed }) => timeToPercent(scale, placed.start)}
        isRaised={({ placed }) => placed.segment.id === selectedSegmentId || placed === scale.trim?.placed}
        isDragged={({ placed }) => placed === scale.trim?.placed}
        layout={[props.restingScale]}
        look={[
          ...[gesture, gap, selectedSegmentId, pendingSegmentTrim, isMixed && layout],
          ...[splitTime, isSplitHovered, ...overlayBlocks.flatMap(({ left, width }) => [left, width])],
        ]}
        isSame={(joined, before) =>
          isSameSegment(joined.placed, before.placed) &&
          joined.leftRadius === before.leftRadius &&
          joined.rightRadius === before.rightRadius
        }
        describe={(joined, _index, place) => {
          const { id, splitBoundaryLeft, splitBoundaryRight } = joined.placed.segment;
          return {
            // A new cut creates new elements, so that the halves of a split appear in place instead of sliding there.
            key: `${id} ${splitBoundaryLeft} ${splitBoundaryRight}`,
            props: describeSegmentBlock(joined, row, place),
          };
        }}
      />
      {overlayBlocks.map((block) => (
        <TimelineOverlayBlock key={block.id} {...block} />
      ))}
      {cardBlocks.map(({ card: { id, sequenceIndex, duration }, left, width, isOver }, index) => {
        // Looked up by id just as for segments, so a card next to an open gap gives up space in
        // the same way.
        const insets = getGapInsets(gap, id);
        const widthPx = percentToPixels(width, contentWidth);
        // A card 24 px wide gets 3 px on each side. The margin is left out at the start and the
        // end of the timeline, where the card has no neighbour.
        const marginPx = Math.min(WIDEST_CARD_MARGIN_PX, widthPx / 8);
        return (
          <TitleCardBlock
            key={id}
            id={id}
            number={index + 1}
            left={left}
            width={width}
            widthPx={widthPx}
            leftInsetPx={insets.left + (sequenceIndex === 0 ? 0 : marginPx)}
            rightInsetPx={insets.right + (sequenceIndex === lastSlot ? 0 : marginPx)}
            seconds={duration}
            isBetweenSegments={sequenceIndex > 0 && sequenceIndex < lastSlot}
            isOverSegments={isOver}
            isSelected={id === selected.selectedFillerBlockId}
            isBeingDragged={gesture?.kind === 'card-drag' && gesture.id === id}
          />
        );
      })}
      {!scale.trim && gesture?.kind !== 'segment-move' && (
        <SlotControls
          editor={editor}
          scale={scale}
          hover={hover}
          onHover={setHover}
          dropSlot={dropSlot}
          joinableCuts={joinableCuts}
        />
      )}
      {pendingSegmentTrim && <div className={styles.shield} />}
    </TrackRow>
  );
});
