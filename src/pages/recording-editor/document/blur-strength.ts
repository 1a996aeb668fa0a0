import type { Size } from '#contracts/base/geometry';
import type { BlurOverlay } from '#contracts/project/overlays';
import { computeExportVideoLayout } from '#render-model/compose/video-layout';
import { applyCropToCanvasReferenceDimensions } from '#render-model/frame/canvas-reference';
import { spansOverlap } from '#render-model/timeline/timeline-time';
import { getCanvasDimensions, getClipDimensions, getReferenceVideoDimensions, getTimeMaps } from './derived';
import { OVERLAY_KIND_CONFIGS } from './overlay-edits';
import { changeEach, findById, merge } from './pieces';
import type { RecordingProjectState as Project } from './recording-project';

const UNKNOWN_SIZE: Size = { width: 1920, height: 1080 };

/** How large the composition shows a pixel of what lies under a blurred area; 0 where nothing does. */
function getScaleUnder(document: Project, overlay: BlurOverlay): number {
  const { video } = document.settings;
  const clips = getTimeMaps(document).sortedSegments.filter((segment) => spansOverlap(segment, overlay));
  const scales = clips.map(({ startTime }) => {
    const size = getClipDimensions(document, startTime) ?? getReferenceVideoDimensions(document) ?? UNKNOWN_SIZE;
    const shown = applyCropToCanvasReferenceDimensions(size, document.cropRegion) ?? size;
    const place = computeExportVideoLayout(shown, getCanvasDimensions(document), video, video.padding);
    return place ? place.width / shown.width : 0;
  });
  return Math.max(0, ...scales);
}

/** Enlarges the cells of blurred areas with the video. What lies under cells of the old size could become readable. */
export function keepBlurStrength(before: Project, after: Project): Project {
  const { pixelSize: usual } = OVERLAY_KIND_CONFIGS.blur.defaultSettings;
  return merge(after, {
    blurOverlays: changeEach(after.blurOverlays, (overlay) => {
      const earlier = findById(before.blurOverlays, overlay.id);
      const [from, to] = [earlier ? getScaleUnder(before, earlier) : 0, getScaleUnder(after, overlay)];
      if (!from || !to || from === to) return overlay;
      return merge(overlay, { pixelSize: (to / from) * (overlay.pixelSize ?? usual!) });
    }),
  });
}
