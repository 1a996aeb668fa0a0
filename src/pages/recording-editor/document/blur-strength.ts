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
/** Of the screen as it was recorded. Words show through smaller cells. */
const SMALLEST_CELL_POINTS = 8;
const MOST_PIXELS_PER_POINT = 2;
const UNKNOWN_SIZE: Size = { width: 1920, height: 1080 };

/**
 * Tells how large the composition shows a pixel of what lies under a blurred area, or as many of them as a point of the
 * recorded screen has. While the footage under it is cut or trimmed away, the clip that shows largest stands for that.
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
    // A padding that leaves no room is passed on the way to another, which must find the cells as they were.
    const { width } = computeExportVideoLayout(shown, canvas, video, padding) ?? { width: 1 };
    return (getPixelsPerPoint(clip) * width) / shown.width;
  });
  return (overlay) => {
    const covered = sortedSegments.filter((segment) => spansOverlap(segment, overlay));
    return Math.max(0, ...(covered.length > 0 ? covered : sortedSegments).map(getScale));
  };
}

/** The cells of a new blurred area. Those over a small recording are larger, as it is shown enlarged. */
export function chooseCellSize(document: Project, area: BlurOverlay): number {
  const { displayDimensions, cursorData, sourceDimensions, sourceVideoDimensions } = document;
  const video = sourceDimensions[0] ?? sourceVideoDimensions;
  // The recording of a whole display names its points only with the cursor.
  const widthInPoints = displayDimensions?.width ?? cursorData?.screenWidth;
  // An imported clip may have brought the cursor of a larger screen.
  const pixelsPerPoint = video && widthInPoints ? Math.max(1, video.width / widthInPoints) : 1;
  const getPixelsPerPoint = (clip: VideoSegment) => {
    // Further files of the same recording have its size. Of an imported clip, the project doesn't know the points.
    const size = sourceDimensions[getSegmentSourceIndex(clip)] ?? video;
    const isAlike = size?.width === video?.width && size?.height === video?.height;
    return isAlike ? pixelsPerPoint : Math.max(pixelsPerPoint, MOST_PIXELS_PER_POINT);
  };
  return Math.max(USUAL_CELL_PX, SMALLEST_CELL_POINTS * createScaleFinder(document, getPixelsPerPoint)(area));
}

/** Enlarges the cells of blurred areas with the video. What lies under cells of the old size could become readable. */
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
