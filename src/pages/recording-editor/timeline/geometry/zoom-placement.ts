import type { RecordingTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import type { Span } from '#render-model/timeline/timeline-spans';
import { percentToPixels } from './block-metrics';
import { overlaps } from './overlay-lanes';
import { EPSILON } from './timeline-layout';
import { recordingRangeToBox, type TimelineScale } from './timeline-scale';

const LEAST_SECONDS = 2.5;
const LEAST_WIDTH_PX = 16;

type RecordingSpan = Span<RecordingTime>;

interface ZoomTrack {
  zoomDuration: number;
  zoomPoints: readonly RecordingSpan[];
}

/**
 * Returns the first free place for a new zoom at or after a time. A zoom crosses no cut, title card or other zoom. A
 * clip that is too short for a normal zoom is covered completely.
 */
export function placeNewZoomBlock(
  { zoomDuration, zoomPoints }: ZoomTrack,
  spans: readonly RecordingSpan[],
  time: RecordingTime,
): RecordingSpan | null {
  const target = clamp(0.12 * zoomDuration, 5, 24);
  const placeWithin = (startTime: number, limit: number) =>
    limit - startTime >= LEAST_SECONDS - EPSILON ? { startTime, endTime: Math.min(startTime + target, limit) } : null;

  const zooms = sortByStartTime(zoomPoints);
  for (const span of sortByStartTime(spans)) {
    if (span.endTime <= time + EPSILON) continue;
    const isShort = !placeWithin(span.startTime, span.endTime);
    if (isShort && !zooms.some((zoom) => overlaps(zoom, span))) return span;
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

/** Returns the zoom that a click would add at a time, or null if its block would be too narrow to grab. */
export function findZoomAtPointer(scale: TimelineScale, track: ZoomTrack, time: RecordingTime): RecordingSpan | null {
  const range = placeNewZoomBlock(track, scale.layout.recordingSpans, time);
  const widthPx = range ? percentToPixels(recordingRangeToBox(scale, range).width, scale.contentWidth) : 0;
  return widthPx + 0.01 >= LEAST_WIDTH_PX ? range : null;
}
