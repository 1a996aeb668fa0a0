/*
 * Restores the blurred areas over a recovered paragraph. Moving a clip may have closed the gap in which they were kept.
 */
import type { VideoTime } from '#contracts/base/time-axes';
import type { BlurOverlay } from '#contracts/project/overlays';
import type { VideoSegment } from '#contracts/project/video-segment';
import { getSegmentSourceIndex, getSegmentSourceStartTime } from '#render-model/timeline/segment-sources';
import type { Span } from '#render-model/timeline/timeline-spans';
import { spansOverlap, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { chooseCellSize, USUAL_CELL_PX } from './blur-strength';
import { cropVideo } from './crop-edits';
import { changeEach, isSameTime, merge } from './pieces';
import type { ParagraphRecoverySnapshot, RecordingProjectState as Project } from './recording-project';
import { getTrimBaseline, isRearranged } from './segment-edits';

const ROUNDING_ERROR = 1e-6;

/** Returns the parts of blurred areas over a span of the video, with positions in the uncropped picture. */
export const copyBlursOver = (document: Project, stretch: Span<VideoTime>): BlurOverlay[] =>
  cropVideo(document, null)
    .blurOverlays.filter((overlay) => spansOverlap(overlay, stretch))
    .map((overlay) => ({
      ...overlay,
      startTime: Math.max(overlay.startTime, stretch.startTime),
      endTime: Math.min(overlay.endTime, stretch.endTime),
    }));

const covers = (one: BlurOverlay, other: BlurOverlay): boolean =>
  one.startTime <= other.startTime + TIME_TOLERANCE_SECONDS &&
  one.endTime >= other.endTime - TIME_TOLERANCE_SECONDS &&
  one.x <= other.x + ROUNDING_ERROR &&
  one.y <= other.y + ROUNDING_ERROR &&
  one.x + one.width >= other.x + other.width - ROUNDING_ERROR &&
  one.y + one.height >= other.y + other.height - ROUNDING_ERROR;

const showsSameFootage = (a: VideoSegment, b: VideoSegment) =>
  getSegmentSourceIndex(a) === getSegmentSourceIndex(b) &&
  isSameTime(a.startTime - getSegmentSourceStartTime(a), b.startTime - getSegmentSourceStartTime(b));

/** Whether other footage is now at the paragraph's place, because the move of a segment has closed the gap. */
export function isPlaceTaken(
  document: Project,
  { timelineStart, timelineEnd, videoSegments }: ParagraphRecoverySnapshot,
): boolean {
  const place = { startTime: timelineStart, endTime: timelineEnd };
  return document.videoSegments.some(
    (segment) =>
      spansOverlap(getTrimBaseline(document, segment), place) &&
      !videoSegments.some((own) => showsSameFootage(own, segment)),
  );
}

/**
 * Adds copies of the document's blurred areas to the deleted paragraphs below them, for an edit that closes or fills
 * their gaps. The areas may be newer than the deletion.
 */
export const copyBlursOverGaps = (document: Project, markers: Project['deletedTranscriptMarkers']) =>
  changeEach(markers, (marker) => {
    const { recoverySnapshot: snapshot } = marker;
    if (!snapshot || isPlaceTaken(document, snapshot)) return marker;
    const gap = { startTime: snapshot.timelineStart, endTime: snapshot.timelineEnd };
    const copies = copyBlursOver(document, gap);
    if (copies.length === 0) return marker;
    const others = snapshot.blurOverlays.filter((overlay) => !copies.some((copy) => covers(copy, overlay)));
    return { ...marker, recoverySnapshot: { ...snapshot, blurOverlays: [...others, ...copies] } };
  });

/** Keeps the blurred areas over deleted paragraphs when the move of a segment closes their gaps. */
export function keepBlursOverGaps(document: Project, previous: Project): Project {
  if (!isRearranged(previous, document)) return document;
  return merge(document, { deletedTranscriptMarkers: copyBlursOverGaps(previous, document.deletedTranscriptMarkers) });
}

/**
 * Adds copied blurred areas, except where others already cover them. The video may have been cropped or enlarged since
 * the copy.
 */
export function restoreBlurs(document: Project, taken: readonly BlurOverlay[]): readonly BlurOverlay[] {
  const { blurOverlays, cropRegion } = document;
  const placed = cropVideo({ ...document, cropRegion: null, blurOverlays: taken }, cropRegion).blurOverlays;
  const missing = placed.filter((overlay) => !blurOverlays.some((other) => covers(other, overlay)));
  if (missing.length === 0) return blurOverlays;
  return [
    ...blurOverlays,
    ...missing.map((overlay) => ({
      ...overlay,
      id: crypto.randomUUID(),
      pixelSize: Math.max(overlay.pixelSize ?? USUAL_CELL_PX, chooseCellSize(document, overlay)),
    })),
  ];
}
