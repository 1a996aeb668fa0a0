import { memo, useEffect, useState } from 'react';
import type { Span } from '#render-model/timeline/timeline-spans';
import { ZoomBlock } from '../blocks/zoom-block';
import { percentToPixels } from '../geometry/block-metrics';
import { recordingRangeToBox, type TimelineScale } from '../geometry/timeline-scale';
import type { BlockGesture } from '../gestures/gesture';
import type { TimelineProps } from '../timeline-props';
import { BlockGroups } from './block-groups';
import { AddZoomAtCursor, SuggestZooms, ZoomGhost } from './empty-zoom-row';
import { TrackRow } from './track-row';

/** Up to this length a label says only the level. */
const SHORT_TIMELINE_SECONDS = 7;

interface ZoomRowProps
  extends Pick<
    TimelineProps,
    'zoomPoints' | 'zoomDuration' | 'selectedZoomId' | 'suggestedZooms' | 'canGenerateZooms'
  > {
  scale: TimelineScale;
  drag: BlockGesture | null;
  canAdd: boolean;
  /** What the "Add Zoom" button would add, while the pointer is on it. */
  offeredRange: Span | null;
}

export const ZoomRow = memo(function ZoomRow(props: ZoomRowProps) {
  const { scale, zoomPoints, drag, canAdd, offeredRange } = props;
  const [isMounted, setIsMounted] = useState(false);
  useEffect(() => setIsMounted(true), []);
  const isEmpty = zoomPoints.length === 0;

  return (
    <TrackRow track="zoom">
      <BlockGroups
        Block={ZoomBlock}
        items={zoomPoints}
        contentWidth={scale.contentWidth}
        getLeft={(zoom) => recordingRangeToBox(scale, zoom).left}
        isRaised={({ id }) => id === props.selectedZoomId || id === drag?.id}
        isDragged={({ id }) => id === drag?.id}
        layout={[scale]}
        look={[props.selectedZoomId, isMounted]}
        describe={(zoom, index, { snap }) => {
          const range = zoom.id === drag?.id ? drag.live : zoom;
          const { left, width } = snap(recordingRangeToBox(scale, range));
          return {
            key: zoom.id,
            props: {
              id: zoom.id,
              number: index + 1,
              left,
              width,
              widthPx: percentToPixels(width, scale.contentWidth),
              seconds: range.endTime - range.startTime,
              zoomLevel: zoom.zoomLevel,
              isSelected: zoom.id === props.selectedZoomId,
              isShortTimeline: scale.layout.effectiveDuration <= SHORT_TIMELINE_SECONDS,
              fadesIn: isMounted,
            },
          };
        }}
      />
      {isEmpty && props.canGenerateZooms && (
        <SuggestZooms
          scale={scale}
          suggestions={props.suggestedZooms}
          isEnabled={canAdd}
          isCovered={offeredRange !== null}
        />
      )}
      {isEmpty && !props.canGenerateZooms && <AddZoomAtCursor scale={scale} track={props} isEnabled={canAdd} />}
      {/* The ghost of a zoom that was just added vanishes at once, so that it doesn't show beneath the new block. */}
      <ZoomGhost key={zoomPoints.length} scale={scale} range={offeredRange} />
    </TrackRow>
  );
});
