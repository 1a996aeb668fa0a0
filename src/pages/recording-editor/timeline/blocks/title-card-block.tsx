/*
 * Draws a title card on the video row as a button with a label and, where there is room, a trim
 * handle on either side. Position, size and state come in through the props, and presses and
 * clicks go out to the handlers of the timeline interactions, so the block holds no state of its
 * own. `memo` skips a render as long as the props stay equal.
 */
import { clsx } from 'clsx';
import { memo } from 'react';
import { getHandlePadding, getLabelMode, MIN_HANDLES_WIDTH_PX } from '../geometry/block-metrics';
import { useTimelineInteractions } from '../gestures/timeline-interactions';
import { BLOCK_RADIUS, BlockLabel, boxStyle, TrimHandle } from './block-parts';
import shared from './blocks.module.css';
import styles from './video-row-blocks.module.css';

interface TitleCardBlockProps {
  id: string;
  number: number;
  left: number;
  width: number;
  widthPx: number;
  leftInsetPx: number;
  rightInsetPx: number;
  seconds: number;
  isBetweenSegments: boolean;
  /** Whether the card lies over segments, which then stay in reach below it. */
  isOverSegments: boolean;
  isSelected: boolean;
  isBeingDragged: boolean;
}

export const TitleCardBlock = memo(function TitleCardBlock(props: TitleCardBlockProps) {
  const { id, widthPx, leftInsetPx, rightInsetPx, seconds, isSelected, isBeingDragged } = props;
  const { pressCard, clickCard, pressCardEdge } = useTimelineInteractions();
  // Width that is left after both insets. With 60 px and insets of 2 and 6 px it is 52 px, which
  // sets the padding of the handles and decides whether they appear.
  const shownWidthPx = widthPx - leftInsetPx - rightInsetPx;
  const paddingPx = getHandlePadding(shownWidthPx);
  // Corners of 8 px for a card that touches or covers segments, the common block radius otherwise.
  const borderRadius = props.isBetweenSegments || props.isOverSegments ? 8 : BLOCK_RADIUS;

  return (
    <div
      className={clsx(shared.place, styles.card)}
      style={{
        ...boxStyle(props.left, props.width, leftInsetPx, rightInsetPx),
        borderRadius,
      }}
      data-over={props.isOverSegments || undefined}
      data-selected={isSelected || undefined}
      data-dragged={isBeingDragged || undefined}
    >
      <button
        type="button"
        className={shared.body}
        style={{ borderRadius }}
        aria-label={`Title card ${props.number}`}
        aria-pressed={isSelected}
        onMouseDown={(event) => pressCard(event, id)}
        onClick={(event) => clickCard(event, id)}
      >
        <BlockLabel mode={getLabelMode(widthPx - 4 * paddingPx - 8, 48, 26)} seconds={seconds} />
      </button>
      {!isBeingDragged &&
        shownWidthPx >= MIN_HANDLES_WIDTH_PX &&
        (['start', 'end'] as const).map((side) => (
          <TrimHandle
            key={side}
            side={side}
            paddingPx={paddingPx}
            onPress={(event) => pressCardEdge(event, id, side, seconds)}
          />
        ))}
    </div>
  );
});
