import { clsx } from 'clsx';
import { memo } from 'react';
import { clamp } from '#render-model/base/numbers';
import type { OverlayKind } from '../../document/overlay-edits';
import type { OverlayLane } from '../geometry/overlay-lanes';
import { useTimelineInteractions } from '../gestures/timeline-interactions';
import { BlurOverlayIcon, ImageOverlayIcon, TextOverlayIcon } from '../timeline-icons';
import { boxStyle } from './block-parts';
import shared from './blocks.module.css';
import styles from './video-row-blocks.module.css';

const ICONS = { blur: BlurOverlayIcon, image: ImageOverlayIcon, text: TextOverlayIcon };
const MIN_MOVE_AREA_PX = 18;

interface OverlayBlockSize {
  widthPx: number;
  /** Whether the block has trim handles. */
  showEditChrome: boolean;
}

/** Returns the width of each trim handle, which the area that moves the block leaves free. */
const getMoveInset = ({ widthPx, showEditChrome }: OverlayBlockSize) =>
  showEditChrome ? clamp((widthPx - MIN_MOVE_AREA_PX) / 2, 0, clamp(Math.round(0.32 * widthPx), 18, 36)) : 0;

interface TimelineOverlayBlockProps extends OverlayBlockSize {
  id: string;
  kind: OverlayKind;
  lane: OverlayLane;
  left: number;
  width: number;
  isSelected: boolean;
}

/** Block of an overlay. It covers only the upper part of the segments, which stay in reach below the block. */
export const TimelineOverlayBlock = memo(function TimelineOverlayBlock(props: TimelineOverlayBlockProps) {
  const { id, kind, isSelected } = props;
  const { pressOverlay, clickOverlay, openOverlaySettings } = useTimelineInteractions();
  const label = `${kind} overlay`;
  const Icon = ICONS[kind];
  const moveInsetPx = getMoveInset(props);
  return (
    // Handles the click here, because a press can select the block, and its handle then appears below the pointer.
    // biome-ignore lint/a11y: the keyboard clicks the button inside
    <div
      className={styles.overlay}
      style={boxStyle(props.left, props.width)}
      onClick={(event) => clickOverlay(event, kind, id)}
      data-kind={kind}
      data-lane={props.lane}
      data-selected={isSelected || undefined}
    >
      <button
        type="button"
        className={styles.overlayMove}
        style={{ insetInline: moveInsetPx }}
        aria-label={label}
        aria-pressed={isSelected}
        onMouseDown={(event) => pressOverlay(event, kind, id, 'move')}
        onDoubleClick={() => openOverlaySettings(kind, id)}
      />
      <Icon />
      {props.showEditChrome &&
        (['start', 'end'] as const).map((side) => (
          <button
            key={side}
            type="button"
            tabIndex={-1}
            className={clsx(shared.handle, styles.overlayHandle)}
            style={{ paddingInline: clamp((moveInsetPx - 4) / 2, 1, 16) }}
            data-handle={side}
            aria-label={`Trim ${side} of ${label}`}
            onMouseDown={(event) => pressOverlay(event, kind, id, side)}
          />
        ))}
    </div>
  );
});
