import { useEffect, useMemo } from 'react';
import type { RecordingTime } from '#contracts/base/time-axes';
import type { Span } from '#render-model/timeline/timeline-spans';
import type { Editor } from '../editor/editor';
import { useDocument } from '../editor/use-editor-state';
import { playheadRecordingTime } from './geometry/timeline-layout';
import type { TimelineScale } from './geometry/timeline-scale';
import { findZoomCandidate } from './geometry/zoom-placement';
import { usePlayheadVideoTime } from './playhead/use-playhead-times';

/** The zoom that "Add Zoom" would add at the playhead. The editor is told of it too, for its own menu entry. */
export function useZoomCandidate(editor: Editor, scale: TimelineScale, isAvailable: boolean) {
  const zoomPoints = useDocument(editor, (document) => document.zoomPoints);
  const time = playheadRecordingTime(scale.layout, usePlayheadVideoTime(editor));
  const { zoomDuration } = editor.getTimeMaps();
  const { startTime, endTime } = (isAvailable && findZoomCandidate(scale, { zoomPoints, zoomDuration }, time)) || {};
  const candidate = useMemo(
    (): Span<RecordingTime> | null =>
      startTime === undefined || endTime === undefined ? null : { startTime, endTime },
    [startTime, endTime],
  );

  useEffect(() => editor.setView({ zoomCandidate: candidate }), [editor, candidate]);
  useEffect(() => () => editor.setView({ zoomCandidate: null }), [editor]);
  return candidate;
}
