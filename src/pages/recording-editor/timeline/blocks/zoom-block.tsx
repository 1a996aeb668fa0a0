/*
 * Draws a zoom as a button with a text that shrinks with the room for it, and with trim handles
 * from a minimum width on. Body and handles share one press handler, which gets 'move' or the
 * side, and they open the same menu.
 */
import { clsx } from 'clsx';
import { type CSSProperties, type MouseEvent, memo, useState } from 'react';
import { getBlockHandleMetrics, getLabelMode, MIN_HANDLES_WIDTH_PX } from '../geometry/block-metrics';
import { useTimelineInteractions } from '../gestures/timeline-interactions';
import { formatBlockDurationLabel } from '../time-labels';
import { boxStyle, TrimHandle } from './block-parts';
import shared from './blocks.module.css';
import styles from './media-row-blocks.module.css';

interface ZoomBlockProps {
  id: string;
  number: number;
  left: number;
  width: number;
  widthPx: number;
  seconds: number;
  zoomLevel: number;
  isSelected: boolean;
  isShortTimeline: boolean;
  /** True for a zoom that the user adds, false for those of an opened project. Only the first value counts. */
  fadesIn: boolean;
}

export const ZoomBlock = memo(function ZoomBlock(props: ZoomBlockProps) {
  const { id, widthPx, isSelected } = props;
  const { pressZoom, clickBlock, openBlockMenu } = useTimelineInteractions();
  // The state keeps the value of the first render, so a later change of the prop neither starts
  // the entrance animation nor cuts it off.
  const [fadesIn] = useState(props.fadesIn);
  const { handlePaddingPx, handleBarWidthPx, handleBarHeightPx } = getBlockHandleMetrics(widthPx);
  // Takes the padding on both sides of two handles and their two bars off the width. With 6 px of
  // padding and bars of 4 px, a block of 150 px has 150 - 24 - 8 = 118 px for its label.
  const labelMode = getLabelMode(widthPx - 4 * handlePaddingPx - 2 * handleBarWidthPx, 118, 40);
  const level = `${Math.round(100 * props.zoomLevel)}%`;
  // A brief label shows the zoom level alone, such as "150%" for 1.5.
  const isBrief = props.isShortTimeline || labelMode === 'time';
  const bar = { '--bar-width': `${handleBarWidthPx}px`, '--bar-height': `${handleBarHeightPx}px` } as CSSProperties;
  // Decides over the handles and the CSS variables that size their bars together.
  const hasHandles = widthPx >= MIN_HANDLES_WIDTH_PX;
  const openMenu = (event: MouseEvent) => openBlockMenu(event, 'zoom', id);

  return (
    <div
      className={clsx(shared.place, styles.zoom, fadesIn && styles.entering)}
      style={{ ...boxStyle(props.left, props.width), ...(hasHandles && bar) }}
      data-selected={isSelected || undefined}
    >
      <button
        type="button"
        className={shared.body}
        aria-label={`Zoom ${props.number}`}
        aria-pressed={isSelected}
        onMouseDown={(event) => pressZoom(event, id, 'move')}
        onClick={(event) => clickBlock(event, 'zoom', id)}
        onContextMenu={openMenu}
      >
        {labelMode !== 'hidden' && (
          <span className={shared.label}>
            {isBrief ? level : `Zoom • ${formatBlockDurationLabel(props.seconds)} • ${level}`}
          </span>
        )}
      </button>
      {hasHandles &&
        (['start', 'end'] as const).map((side) => (
          <TrimHandle
            key={side}
            side={side}
            paddingPx={handlePaddingPx}
            onPress={(event) => pressZoom(event, id, side)}
            onContextMenu={openMenu}
          />
        ))}
    </div>
  );
});
