import type { FootageTime, RecordingTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import type { FootageMap } from '#render-model/timeline/footage-map';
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

type FootageSpan = Span<FootageTime>;

function findFreeFootage(
  stretches: readonly FootageSpan[],
  zooms: readonly FootageSpan[],
  time: FootageTime,
  target: number,
): FootageSpan | null {
  const placeWithin = (startTime: number, limit: number) =>
    limit - startTime >= LEAST_SECONDS - EPSILON ? { startTime, endTime: Math.min(startTime + target, limit) } : null;

  for (const stretch of stretches) {
    if (stretch.endTime <= time + EPSILON) continue;
    const isShort = !placeWithin(stretch.startTime, stretch.endTime);
    if (isShort && !zooms.some((zoom) => overlaps(zoom, stretch))) return stretch;
    let cursor = Math.max(time, stretch.startTime);
    if (!placeWithin(cursor, stretch.endTime)) continue;
    for (const zoom of zooms) {
      if (zoom.endTime <= cursor + EPSILON) continue;
      if (zoom.startTime >= stretch.endTime) break;
      const before = placeWithin(cursor, zoom.startTime);
      if (before) return before;
      cursor = zoom.endTime;
    }
    const rest = placeWithin(cursor, stretch.endTime);
    if (rest) return rest;
  }
  return null;
}

/**
 * Returns the first free place for a new zoom at or after a time. A zoom crosses cuts, but no title card and no other
 * zoom. A stretch of footage that is too short for a normal zoom is covered completely.
 */
export function placeNewZoomBlock(
  { zoomDuration, zoomPoints }: ZoomTrack,
  { stretches, findParts, toFootage, toTime }: FootageMap<RecordingTime>,
  time: RecordingTime,
): RecordingSpan | null {
  const zooms = sortByStartTime(zoomPoints.flatMap(findParts));
  const place = findFreeFootage(stretches, zooms, toFootage(time), clamp(0.12 * zoomDuration, 5, 24));
  return place && toTime(place);
}

/** Returns the zoom that a click would add at a time, or null if its block would be too narrow to grab. */
export function findZoomAtPointer(scale: TimelineScale, track: ZoomTrack, time: RecordingTime): RecordingSpan | null {
  const range = placeNewZoomBlock(track, scale.layout.zoomFootage, time);
  const widthPx = range ? percentToPixels(recordingRangeToBox(scale, range).width, scale.contentWidth) : 0;
  return widthPx + 0.01 >= LEAST_WIDTH_PX ? range : null;
}
