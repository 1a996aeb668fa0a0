import { computeExportVideoLayout } from '#render-model/compose/video-layout';
import { getCanvasReferenceDimensions } from '#render-model/frame/canvas-crop';
import { applyCropToCanvasReferenceDimensions } from '#render-model/frame/canvas-reference';
import { getReferenceVideoDimensions } from './derived';
import { OVERLAY_KIND_CONFIGS } from './overlay-edits';
import { changeEach, merge } from './pieces';
import type { RecordingProjectState as Project } from './recording-project';

const UNKNOWN_SIZE = { width: 1920, height: 1080 };

/** How large the composition shows a pixel of the video; null when the padding leaves no room for it. */
function getVideoScale(document: Project): number | null {
  const { video } = document.settings;
  const size = getReferenceVideoDimensions(document) ?? UNKNOWN_SIZE;
  const shown = applyCropToCanvasReferenceDimensions(size, document.cropRegion) ?? size;
  const place = computeExportVideoLayout(shown, getCanvasReferenceDimensions(video, shown), video, video.padding);
  return place && place.width / shown.width;
}

/** Enlarges the cells of blurred areas with the video. What lies under cells of the old size could become readable. */
export function keepBlurStrength(before: Project, after: Project): Project {
  const [from, to] = [getVideoScale(before), getVideoScale(after)];
  if (!from || !to || from === to) return after;
  const { pixelSize: usual } = OVERLAY_KIND_CONFIGS.blur.defaultSettings;
  return merge(after, {
    blurOverlays: changeEach(after.blurOverlays, (overlay) =>
      merge(overlay, { pixelSize: (to / from) * (overlay.pixelSize ?? usual!) }),
    ),
  });
}
