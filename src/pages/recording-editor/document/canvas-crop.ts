import type { PicturePlace } from '#contracts/project/canvas-crop';
import { computeExportVideoLayout } from '#render-model/compose/video-layout';
import { FULL_CROP_REGION, isValidCrop } from '#render-model/frame/canvas-crop';
import { applyCropToCanvasReferenceDimensions } from '#render-model/frame/canvas-reference';
import { isSameShape } from '#render-model/overlays/overlay-frame';
import { moveCanvasCrop } from '#shared/boxes/crop-geometry.ts';
import { mapRectBetweenRects, rectToFractions } from '#shared/boxes/unit-geometry.ts';
import { getCanvasDimensions, getReferenceVideoDimensions } from './derived';
import { merge } from './pieces';
import type { RecordingProjectState as Project } from './recording-project';

/** Returns the place of the largest clip on the canvas, or null if the padding leaves no room. */
function placeVideo(document: Project): PicturePlace | null {
  const { cropRegion, settings } = document;
  const source = applyCropToCanvasReferenceDimensions(getReferenceVideoDimensions(document), cropRegion);
  const canvas = getCanvasDimensions(document);
  const layout = source && computeExportVideoLayout(source, canvas, settings.video, settings.video.padding);
  if (!layout) return null;
  const shown = rectToFractions(layout, canvas);
  const crop = isValidCrop(cropRegion) ? cropRegion : FULL_CROP_REGION;
  return { shown, whole: mapRectBetweenRects(FULL_CROP_REGION, crop, shown) };
}

/** Keeps the canvas crop on the same part of the video after an edit. A new aspect ratio removes the crop. */
export function keepCanvasCrop(before: Project, after: Project): Project {
  const crop = after.canvasCropRegion;
  if (!crop) return after;
  const [old, reshaped] = [before, { ...before, settings: after.settings }].map(getCanvasDimensions);
  if (!isSameShape(old!.width / old!.height, reshaped!.width / reshaped!.height)) {
    return merge(after, { canvasCropRegion: null });
  }
  return merge(after, { canvasCropRegion: moveCanvasCrop(crop, placeVideo(before), placeVideo(after)) });
}
