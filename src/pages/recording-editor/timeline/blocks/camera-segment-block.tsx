/*
 * Draws one block of the camera row and, during a trim, a second box where the block was before.
 * The block is a button that hands clicks and context menus to the timeline's shared interactions
 * under the kind "camera". Its state reaches the stylesheet through data attributes, which are
 * left out when false.
 */
import { clsx } from 'clsx';
import { memo } from 'react';
import type { LabelMode } from '../geometry/block-metrics';
import { useTimelineInteractions } from '../gestures/timeline-interactions';
import { BlockLabel, boxStyle } from './block-parts';
import shared from './blocks.module.css';
import styles from './media-row-blocks.module.css';

interface CameraSegmentBlockProps {
  id: string;
  number: number;
  /**
   * In percent of the timeline, as are width and the two ghost values, since all of them go
   * through boxStyle.
   */
  left: number;
  width: number;
  borderRadius: string;
  labelMode: LabelMode;
  seconds: number;
  isSelected: boolean;
  isHidden: boolean;
  /** Whether this is the camera of a voiceover, which covers the recording's own. */
  isOfVoiceover: boolean;
  /** Position of the block before the current trim of its segment. */
  ghostLeft: number | undefined;
  /**
   * The ghost needs both values. They are compared with undefined, so a ghost at position 0 is
   * still drawn.
   */
  ghostWidth: number | undefined;
}

/**
 * The props are plain values rather than a segment object, so memo can skip rendering even if the
 * caller has rebuilt its segments.
 */
export const CameraSegmentBlock = memo(function CameraSegmentBlock(props: CameraSegmentBlockProps) {
  const { id, borderRadius, isSelected, isHidden, ghostLeft, ghostWidth } = props;
  const { clickBlock, openBlockMenu } = useTimelineInteractions();
  return (
    <>
      {ghostLeft !== undefined && ghostWidth !== undefined && (
        <div
          className={clsx(shared.place, styles.cameraGhost)}
          style={{ ...boxStyle(ghostLeft, ghostWidth), borderRadius }}
        />
      )}
      <div
        className={clsx(shared.place, shared.tinted, styles.camera)}
        style={{ ...boxStyle(props.left, props.width), borderRadius }}
        data-selected={isSelected || undefined}
        data-off={isHidden || undefined}
        data-voiceover={props.isOfVoiceover || undefined}
      >
        <button
          type="button"
          className={shared.body}
          style={{ borderRadius }}
          aria-label={`Camera ${props.number}${isHidden ? ', hidden' : ''}`}
          aria-pressed={isSelected}
          onClick={(event) => clickBlock(event, 'camera', id)}
          onContextMenu={(event) => openBlockMenu(event, 'camera', id)}
        >
          <BlockLabel kind="Camera" mode={props.labelMode} seconds={props.seconds} />
        </button>
      </div>
    </>
  );
});
