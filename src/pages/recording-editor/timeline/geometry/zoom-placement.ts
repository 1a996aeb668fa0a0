import type { RecordingTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import type { Span } from '#render-model/timeline/timeline-spans';
import { percentToPixels } from './block-metrics';
import { EPSILON } from './timeline-layout';
import { recordingRangeToBox, type TimelineScale } from './timeline-scale';

const MIN_CANDIDATE_WIDTH_PX = 16;

type RecordingSpan = Span<RecordingTime>;

interface ZoomTrack {
  zoomDuration: number;
  zoomPoints: readonly RecordingSpan[];
}

/** The first free stretch at or after a time that is long enough for a zoom. It crosses no cut, card or other zoom. */
export function placeNewZoomBlock(
  { zoomDuration, zoomPoints }: ZoomTrack,
  spans: readonly RecordingSpan[],
  time: RecordingTime,
): RecordingSpan | null {
  const minimum = clamp(0.05 * zoomDuration, 2.5, 12);
  const target = Math.max(minimum, clamp(0.12 * zoomDuration, 5, 24));
  const placeWithin = (startTime: number, limit: number) =>
    limit - startTime >= minimum - EPSILON ? { startTime, endTime: Math.min(startTime + target, limit) } : null;

  const zooms = sortByStartTime(zoomPoints);
  for (const span of sortByStartTime(spans)) {
    let cursor = Math.max(time, span.startTime);
    if (!placeWithin(cursor, span.endTime)) continue;
    for (const zoom of zooms) {
      if (zoom.endTime <= cursor + EPSILON) continue;
      if (zoom.startTime >= span.endTime) break;
      const before = placeWithin(cursor, zoom.startTime);
      if (before) return before;
      cursor = zoom.endTime;
    }
    const rest = placeWithin(cursor, span.endTime);
    if (rest) return rest;
  }
  return null;
}

/** The zoom that would be added at a time, unless its block would be too narrow to grab. */
export function findZoomCandidate(scale: TimelineScale, track: ZoomTrack, time: RecordingTime): RecordingSpan | null {
  const range = placeNewZoomBlock(track, scale.layout.recordingSpans, time);
  const widthPx = range ? percentToPixels(recordingRangeToBox(scale, range).width, scale.contentWidth) : 0;
  return widthPx + 0.01 >= MIN_CANDIDATE_WIDTH_PX ? range : null;
}
