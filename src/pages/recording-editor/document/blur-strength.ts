import type { Size } from '#contracts/base/geometry';
import { getOwn } from '#contracts/base/get-own';
import type { BlurOverlay } from '#contracts/project/overlays';
import type { VideoSegment } from '#contracts/project/video-segment';
import { rememberFor } from '#render-model/base/remember';
import { computeExportVideoLayout } from '#render-model/compose/video-layout';
import { applyCropToCanvasReferenceDimensions } from '#render-model/frame/canvas-reference';
import { getSegmentSourceIndex } from '#render-model/timeline/segment-sources';
import { spansOverlap } from '#render-model/timeline/timeline-time';
import { getCanvasDimensions, getReferenceVideoDimensions, getTimeMaps } from './derived';
import { changeEach, indexById, merge } from './pieces';
import type { RecordingProjectState as Project } from './recording-project';

export const USUAL_CELL_PX = 14;
/**
 * Smallest size of the mosaic cells of a blur, in points of the recorded screen. Text is readable through smaller
 * cells.
 */
const SMALLEST_CELL_POINTS = 8;
const MOST_PIXELS_PER_POINT = 2;
const UNKNOWN_SIZE: Size = { width: 1920, height: 1080 };

/**
 * Returns a function that calculates how much the footage under a blurred area is scaled. With `getPixelsPerPoint`, the
 * scale is relative to points of the recorded screen, not to pixels.
 */
function createScaleFinder(
  document: Project,
  getPixelsPerPoint: (clip: VideoSegment) => number = () => 1,
): (overlay: BlurOverlay) => number {
  const { video } = document.settings;
  const { sortedSegments } = getTimeMaps(document);
  const canvas = getCanvasDimensions(document);
  const unmeasured = getReferenceVideoDimensions(document) ?? UNKNOWN_SIZE;
  const getScale = rememberFor((clip: VideoSegment) => {
    const size = document.sourceDimensions[getSegmentSourceIndex(clip)] ?? unmeasured;
    const shown = applyCropToCanvasReferenceDimensions(size, document.cropRegion) ?? size;
    const padding = getOwn(document.segmentPaddingById, clip.id) ?? video.padding;
    // While the user drags the padding, there may be no room for the video. The width 1 instead of 0 allows the next
    // padding to restore the size of the cells.
    const { width } = computeExportVideoLayout(shown, canvas, video, padding) ?? { width: 1 };
    return (getPixelsPerPoint(clip) * width) / shown.width;
  });
  return (overlay) => {
    const covered = sortedSegments.filter((segment) => spansOverlap(segment, overlay));
    return Math.max(0, ...(covered.length > 0 ? covered : sortedSegments).map(getScale));
  };
}

/**
 * Returns the size of the mosaic cells for a new blurred area. Small recordings are displayed enlarged, so they need
 * larger cells.
 */
export function chooseCellSize(document: Project, area: BlurOverlay): number {
  const { displayDimensions, cursorData, sourceDimensions, sourceVideoDimensions } = document;
  const video = sourceDimensions[0] ?? sourceVideoDimensions;
  // Falls back to the cursor track, because the recording of a whole display stores its size in points only there.
  const widthInPoints = displayDimensions?.width ?? cursorData?.screenWidth;
  // The cursor track may come from an imported clip with a larger screen, so the ratio is at least 1.
  const pixelsPerPoint = video && widthInPoints ? Math.max(1, video.width / widthInPoints) : 1;
  const getPixelsPerPoint = (clip: VideoSegment) => {
    // Treats clips of the same size as the same recording. For other clips, the pixels per point are unknown.
    const size = sourceDimensions[getSegmentSourceIndex(clip)] ?? video;
    const hasSameSize = size?.width === video?.width && size?.height === video?.height;
    return hasSameSize ? pixelsPerPoint : Math.max(pixelsPerPoint, MOST_PIXELS_PER_POINT);
  };
  return Math.max(USUAL_CELL_PX, SMALLEST_CELL_POINTS * createScaleFinder(document, getPixelsPerPoint)(area));
}

/**
 * Scales the mosaic cells of blurred areas with the video. Content could become readable under cells of the old size.
 */
export function keepBlurStrength(before: Project, after: Project): Project {
  const [getScaleBefore, getScaleAfter] = [createScaleFinder(before), createScaleFinder(after)];
  const blursBefore = indexById(before.blurOverlays);
  return merge(after, {
    blurOverlays: changeEach(after.blurOverlays, (overlay) => {
      const earlier = blursBefore.get(overlay.id);
      const [from, to] = [earlier ? getScaleBefore(earlier) : 0, getScaleAfter(overlay)];
      if (!from || !to || from === to) return overlay;
      return merge(overlay, { pixelSize: (to / from) * (overlay.pixelSize ?? USUAL_CELL_PX) });
    }),
  });
}
