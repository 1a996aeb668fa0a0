import type { Rectangle, Size } from '#contracts/base/geometry';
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

const getVideoCrop = ({ cropRegion }: Project): Rectangle => (isValidCrop(cropRegion) ? cropRegion : FULL_CROP_REGION);

/**
 * Returns the place of a video of this size on the canvas, or null if the padding leaves no room. By default, this is
 * the largest clip.
 */
function placeVideo(document: Project, video = getReferenceVideoDimensions(document)): PicturePlace | null {
  const { cropRegion, settings } = document;
  const source = applyCropToCanvasReferenceDimensions(video, cropRegion);
  const canvas = getCanvasDimensions(document);
  const layout = source && computeExportVideoLayout(source, canvas, settings.video, settings.video.padding);
  if (!layout) return null;
  const shown = rectToFractions(layout, canvas);
  return { shown, whole: mapRectBetweenRects(FULL_CROP_REGION, getVideoCrop(document), shown) };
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

/** Tolerance for differences between canvases whose sizes were rounded to whole pixels. */
const ROUNDING_ERROR = 0.002;

const isWithin = (inner: Rectangle, outer: Rectangle): boolean =>
  inner.x > outer.x - ROUNDING_ERROR &&
  inner.y > outer.y - ROUNDING_ERROR &&
  inner.x + inner.width < outer.x + outer.width + ROUNDING_ERROR &&
  inner.y + inner.height < outer.y + outer.height + ROUNDING_ERROR;

/** Returns the part of a video of this size that both crops leave, as fractions of the whole video. */
function findUncutPart(document: Project, video: Size | null): Rectangle {
  const crop = getVideoCrop(document);
  const place = document.canvasCropRegion && placeVideo(document, video);
  if (!place) return crop;
  const { x, y, width, height } = mapRectBetweenRects(document.canvasCropRegion!, place.whole, FULL_CROP_REGION);
  const [left, top] = [Math.max(crop.x, x), Math.max(crop.y, y)];
  const right = Math.min(crop.x + crop.width, x + width);
  const bottom = Math.min(crop.y + crop.height, y + height);
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/** Whether footage of the project `before` shows more in the project `after`, because its crops no longer cut it off. */
export function showsCutOffParts(before: Project, after: Project): boolean {
  const video = getReferenceVideoDimensions(before);
  const [oldCanvas, canvas] = [before, after].map(({ canvasCropRegion }) => canvasCropRegion ?? FULL_CROP_REGION);
  return !isWithin(canvas!, oldCanvas!) || !isWithin(findUncutPart(after, video), findUncutPart(before, video));
}
