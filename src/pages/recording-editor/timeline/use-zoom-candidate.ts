/*
 * Works out where a new zoom would go at the playhead and shares it through the editor's view. The
 * place is computed on each render, but the view is written only when the start or end differs.
 */
import { useEffect, useMemo } from 'react';
import type { RecordingTime } from '#contracts/base/time-axes';
import type { Span } from '#render-model/timeline/timeline-spans';
import type { Editor } from '../editor/editor';
import { useDocument } from '../editor/use-editor-state';
import { playheadRecordingTime, type TimelineLayout } from './geometry/timeline-layout';
import { placeNewZoomBlock } from './geometry/zoom-placement';
import { usePlayheadVideoTime } from './playhead/use-playhead-times';

/** Returns the zoom that "Add Zoom" would add at the playhead. Also stored in the editor's view for the menu. */
export function useZoomCandidate(editor: Editor, layout: TimelineLayout, isAvailable: boolean) {
  const zoomPoints = useDocument(editor, (document) => document.zoomPoints);
  const time = playheadRecordingTime(layout, usePlayheadVideoTime(editor));
  const { zoomDuration } = editor.getTimeMaps();
  // Both an unavailable zoom and a failed placement end up as undefined times, and so as a null
  // candidate.
  const { startTime, endTime } =
    (isAvailable && placeNewZoomBlock({ zoomPoints, zoomDuration }, layout.zoomFootage, time)) || {};
  const candidate = useMemo(
    (): Span<RecordingTime> | null =>
      startTime === undefined || endTime === undefined ? null : { startTime, endTime },
    [startTime, endTime],
  );

  useEffect(() => editor.setView({ zoomCandidate: candidate }), [editor, candidate]);
  // Separate from the effect above, so that the view is cleared on unmount and not between two
  // candidates.
  useEffect(() => () => editor.setView({ zoomCandidate: null }), [editor]);
  return candidate;
}
