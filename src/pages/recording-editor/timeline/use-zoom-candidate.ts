import { useCallback, useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef } from 'react';
import { playheadRecordingTime } from './geometry/timeline-layout';
import type { TimelineScale } from './geometry/timeline-scale';
import { findZoomCandidate } from './geometry/zoom-placement';
import type { EditorTimelineProps } from './timeline-props';

/** The zoom that "Add Zoom" would add at the playhead. The editor is told of it too, for its own menu entry. */
export function useZoomCandidate(props: EditorTimelineProps, scale: TimelineScale, isAvailable: boolean) {
  const time = playheadRecordingTime(scale.layout, props.sourceCurrentTime);
  const { startTime, endTime } = (isAvailable && findZoomCandidate(scale, props, time)) || {};
  const candidate = useMemo(
    () => (startTime === undefined || endTime === undefined ? null : { startTime, endTime }),
    [startTime, endTime],
  );

  const report = useEffectEvent(props.onAddZoomCandidateChange);
  useEffect(() => report(candidate), [candidate]);
  useEffect(() => () => report(null), []);

  const latest = useRef({ candidate, props });
  useLayoutEffect(() => {
    latest.current = { candidate, props };
  });
  const addCandidate = useCallback(() => {
    const { candidate, props } = latest.current;
    if (candidate) props.onAddZoom(candidate);
  }, []);

  return { candidate, addCandidate };
}
