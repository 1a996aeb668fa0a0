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

interface TimelineOverlayBlockProps {
  id: string;
  kind: OverlayKind;
  lane: OverlayLane;
  left: number;
  width: number;
  widthPx: number;
  isSelected: boolean;
  showEditChrome: boolean;
}

/** Only its middle takes the pointer, so that the handles of the segment beneath it stay within reach. */
export const TimelineOverlayBlock = memo(function TimelineOverlayBlock(props: TimelineOverlayBlockProps) {
  const { id, kind, widthPx, isSelected } = props;
  const { pressOverlay, clickOverlay, openOverlaySettings } = useTimelineInteractions();
  const label = `${kind} overlay`;
  const Icon = ICONS[kind];
  const moveInsetPx = clamp((widthPx - MIN_MOVE_AREA_PX) / 2, 0, clamp(Math.round(0.32 * widthPx), 18, 36));
  return (
    <div
      className={styles.overlay}
      style={boxStyle(props.left, props.width)}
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
        onClick={(event) => clickOverlay(event, kind, id)}
        onDoubleClick={() => openOverlaySettings(kind, id)}
      >
        <Icon />
      </button>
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
