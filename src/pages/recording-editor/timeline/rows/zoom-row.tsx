/*
 * Draws the zoom row: the existing zooms as blocks, and offers for new ones. The zooms are sorted
 * by start time and handed to BlockGroups, which asks `describe` for the key and props of a block.
 * Below them come suggested zooms, or a button at the cursor when there are neither zooms nor
 * suggestions. The outline of an offered zoom is drawn last.
 */
import { memo, useEffect, useMemo, useState } from 'react';
import { measureFootage } from '#render-model/timeline/footage-map';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import type { Editor } from '../../editor/editor';
import { useShallowEditorState } from '../../editor/use-editor-state';
import { ZoomBlock } from '../blocks/zoom-block';
import { percentToPixels } from '../geometry/block-metrics';
import { recordingRangeToBox, type TimelineScale } from '../geometry/timeline-scale';
import type { BlockGesture } from '../gestures/gesture';
import { useRenderMetric } from '../use-render-metric';
import { BlockGroups } from './block-groups';
import { AddZoomAtCursor, SuggestZooms, ZoomGhost } from './empty-zoom-row';
import { TrackRow } from './track-row';
import { useSuggestedZooms } from './use-suggested-zooms';

/** In a timeline up to this length, the label of a zoom contains only its level. */
const SHORT_TIMELINE_SECONDS = 7;

interface ZoomRowProps {
  editor: Editor;
  scale: TimelineScale;
  /**
   * Its `live` range stands in for the stored range of the zoom with the same id until the gesture
   * ends.
   */
  drag: BlockGesture | null;
  /**
   * Enables or disables the offers. It does not decide whether they are rendered.
   */
  canAdd: boolean;
  /** Whether the pointer is on the "Add Zoom" button. The row then shows the zoom that it would add. */
  isAddHovered: boolean;
}

export const ZoomRow = memo(function ZoomRow(props: ZoomRowProps) {
  const { editor, scale, drag, canAdd } = props;
  // The candidate is read only while the button is hovered. Otherwise the selector gives null, so
  // a changing candidate causes no render of this row.
  const { zoomPoints, selectedZoomId, offeredRange } = useShallowEditorState(
    editor,
    ({ document, selection, view }) => ({
      zoomPoints: document.zoomPoints,
      selectedZoomId: selection.selectedZoomId,
      offeredRange: props.isAddHovered ? view.zoomCandidate : null,
    }),
  );
  // The order decides the numbers, since a block shows its index plus one. A zoom added before the
  // others therefore renumbers them. The memo keeps the same array until the zooms change.
  const orderedZooms = useMemo(() => sortByStartTime(zoomPoints), [zoomPoints]);
  const suggestions = useSuggestedZooms(editor);
  useRenderMetric({ selection: [selectedZoomId], 'timeline-data': [zoomPoints, scale.layout] });
  // False in the first render and true after it. Blocks that exist when the row mounts are thus
  // created with `fadesIn` false, while a zoom added later starts with true. It is listed in
  // `look` because the described props depend on it.
  const [isMounted, setIsMounted] = useState(false);
  useEffect(() => setIsMounted(true), []);
  // Suggestions are shown whenever there are some, even beside existing zooms. Only the button at
  // the cursor needs an empty row.
  const isEmpty = zoomPoints.length === 0;

  return (
    <TrackRow track="zoom">
      <BlockGroups
        Block={ZoomBlock}
        items={orderedZooms}
        contentWidth={scale.contentWidth}
        getLeft={(zoom) => recordingRangeToBox(scale, zoom).left}
        isRaised={({ id }) => id === selectedZoomId || id === drag?.id}
        isDragged={({ id }) => id === drag?.id}
        layout={[scale]}
        look={[selectedZoomId, isMounted]}
        describe={(zoom, index, { snap }) => {
          // `getLeft` above keeps using the stored zoom, so only the drawn box follows the
          // gesture, not the position given for grouping.
          const range = zoom.id === drag?.id ? drag.live : zoom;
          // The box is snapped before its pixel width is computed, so `widthPx` agrees with the
          // width that is drawn. The seconds come from the footage within the range rather than
          // from its end minus its start.
          const { left, width } = snap(recordingRangeToBox(scale, range));
          return {
            key: zoom.id,
            props: {
              id: zoom.id,
              number: index + 1,
              left,
              width,
              widthPx: percentToPixels(width, scale.contentWidth),
              seconds: Math.round(measureFootage(scale.layout.zoomFootage, range)),
              zoomLevel: zoom.zoomLevel,
              isSelected: zoom.id === selectedZoomId,
              isShortTimeline: scale.layout.effectiveDuration <= SHORT_TIMELINE_SECONDS,
              fadesIn: isMounted,
            },
          };
        }}
      />
      {suggestions.length > 0 && (
        <SuggestZooms
          editor={editor}
          scale={scale}
          suggestions={suggestions}
          isEnabled={canAdd}
          isCovered={offeredRange !== null}
        />
      )}
      {isEmpty && suggestions.length === 0 && <AddZoomAtCursor editor={editor} scale={scale} isEnabled={canAdd} />}
      {/* A new key removes the outline at once when a zoom was added. It would otherwise show below the new block. */}
      <ZoomGhost key={zoomPoints.length} scale={scale} range={offeredRange} />
    </TrackRow>
  );
});
