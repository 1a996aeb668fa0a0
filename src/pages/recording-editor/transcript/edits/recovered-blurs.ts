/*
 * Restores the blurred areas over a recovered paragraph. Moving a clip may have closed the gap in which they were kept.
 */
import type { VideoTime } from '#contracts/base/time-axes';
import type { BlurOverlay } from '#contracts/project/overlays';
import type { Span } from '#render-model/timeline/timeline-spans';
import { spansOverlap, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { chooseCellSize, USUAL_CELL_PX } from '../../document/blur-strength';
import { cropVideo } from '../../document/crop-edits';
import type { RecordingProjectState as Project } from '../../document/recording-project';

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
