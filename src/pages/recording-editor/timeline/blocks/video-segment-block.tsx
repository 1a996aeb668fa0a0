import { clsx } from 'clsx';
import { type MouseEvent, memo, useEffect, useRef } from 'react';
import { getLabelMode, getTrimHandles } from '../geometry/block-metrics';
import { isDragPress, useTimelineInteractions } from '../gestures/timeline-interactions';
import type { Side } from '../timeline-parts';
import { BlockLabel, boxStyle, TrimHandle, TrimRevealStrip } from './block-parts';
import shared from './blocks.module.css';
import styles from './video-row-blocks.module.css';

const HOLD_MS = 500;
/** A narrower block has no trim handles. Selecting it makes it wide enough for them. */
const MIN_HANDLES_WIDTH_PX = 16;
const MIN_LABEL_WIDTH_PX = 26;
const SPLIT_OPENING_PX = 12;

export interface VideoSegmentBlockProps {
  id: string;
  number: number;
  /** Position in percent of the timeline's width, without the strip over the trimmed part. */
  left: number;
  width: number;
  widthPx: number;
  /** Width that the block gives up to the gap on its left. */
  leftInsetPx: number;
  rightInsetPx: number;
  leftEdgeRadius: string;
  rightEdgeRadius: string;
  seconds: number;
  isSelected: boolean;
  isBeingDragged: boolean;
  isLeftTrimmed: boolean;
  isRightTrimmed: boolean;
  /** Whether an overlay covers the handle's bar, which then lies in the free part below the overlay. */
  isStartCovered: boolean;
  isEndCovered: boolean;
  hideTrimHandles: boolean;
  hideLabel: boolean;
  /** Side that is being trimmed. `trimmedPercent` is the trimmed-away part in percent of the timeline. */
  trimSide: Side | null;
  trimmedPercent: number;
  /** Where a split would cut the block, from 0 to 1. */
  splitFraction: number | null;
  isSplitHovered: boolean;
}

export const getSegmentLabelMode = (widthPx: number, isLeftTrimmed: boolean, isRightTrimmed: boolean) =>
  widthPx < MIN_LABEL_WIDTH_PX
    ? 'hidden'
    : getLabelMode(getTrimHandles(widthPx, isLeftTrimmed, isRightTrimmed).labelWidthPx, 74, MIN_LABEL_WIDTH_PX);

/** Returns the trim handles of a segment's block, or null if it has none. */
function getSegmentHandles({ widthPx, leftInsetPx, rightInsetPx, ...block }: VideoSegmentBlockProps) {
  if (block.hideTrimHandles || (widthPx < MIN_HANDLES_WIDTH_PX && !block.isSelected)) return null;
  return getTrimHandles(widthPx - leftInsetPx - rightInsetPx, block.isLeftTrimmed, block.isRightTrimmed);
}

/** Returns a press handler that picks the segment up after the button was held for a while. */
function usePressAndHold(id: string) {
  const { pickUpSegment } = useTimelineInteractions();
  const cancel = useRef<(() => void) | null>(null);
  useEffect(() => () => cancel.current?.(), []);
  return (event: MouseEvent) => {
    if (!isDragPress(event)) return;
    const { clientX: x, clientY: y } = event;
    const timer = setTimeout(() => pickUpSegment(id, { x, y }), HOLD_MS);
    const stop = () => {
      clearTimeout(timer);
      window.removeEventListener('pointerup', stop);
    };
    window.addEventListener('pointerup', stop);
    cancel.current = stop;
  };
}

export const VideoSegmentBlock = memo(function VideoSegmentBlock(props: VideoSegmentBlockProps) {
  const { id, left, width, widthPx, leftInsetPx, rightInsetPx, trimSide, trimmedPercent, splitFraction } = props;
  const { clickBlock, openBlockMenu, pressSegmentEdge } = useTimelineInteractions();
  const startHold = usePressAndHold(id);
  const handles = getSegmentHandles(props);
  const stripSide = trimmedPercent > 0 ? trimSide : null;
  const leftRadius = stripSide === 'start' ? '0px' : props.leftEdgeRadius;
  const rightRadius = stripSide === 'end' ? '0px' : props.rightEdgeRadius;
  const borderRadius = `${leftRadius} ${rightRadius} ${rightRadius} ${leftRadius}`;
  const wrapperLeft = stripSide === 'start' ? left - trimmedPercent : left;
  const cutPx = splitFraction === null ? null : splitFraction * widthPx - leftInsetPx;
  const pressEdge = (event: MouseEvent, side: Side) => pressSegmentEdge(event, id, side);

  return (
    <div
      className={clsx(shared.place, styles.segment)}
      style={boxStyle(wrapperLeft, width + trimmedPercent, leftInsetPx, rightInsetPx)}
      data-selected={props.isSelected || undefined}
      data-trimming={trimSide ?? undefined}
      data-dragged={props.isBeingDragged || undefined}
      data-label-hidden={props.hideLabel || undefined}
    >
      <div className={shared.frame}>
        <button
          type="button"
          className={clsx(shared.body, styles.segmentBody)}
          style={{ borderRadius }}
          aria-label={`Video segment ${props.number}`}
          aria-pressed={props.isSelected}
          onMouseDown={startHold}
          onClick={(event) => clickBlock(event, 'segment', id)}
          onContextMenu={(event) => openBlockMenu(event, 'segment', id)}
        >
          <BlockLabel
            kind="Video"
            mode={getSegmentLabelMode(widthPx, props.isLeftTrimmed, props.isRightTrimmed)}
            seconds={props.seconds}
          />
        </button>
        {handles &&
          (['start', 'end'] as const).map((side) => (
            <TrimHandle
              key={side}
              side={side}
              {...handles[side]}
              isCovered={side === 'start' ? props.isStartCovered : props.isEndCovered}
              onPress={pressEdge}
              onContextMenu={(event) => openBlockMenu(event, 'segment', id)}
            />
          ))}
        {cutPx !== null && (
          <div className={styles.splitPreview} style={{ borderRadius }} data-shown={props.isSplitHovered || undefined}>
            <div style={{ width: Math.max(0, cutPx - SPLIT_OPENING_PX) }} />
            <div style={{ left: cutPx + SPLIT_OPENING_PX }} />
          </div>
        )}
      </div>
      {stripSide && (
        <TrimRevealStrip
          side={stripSide}
          trimmedPercent={trimmedPercent}
          visiblePercent={width}
          radius={stripSide === 'start' ? props.leftEdgeRadius : props.rightEdgeRadius}
        />
      )}
    </div>
  );
});
