/*
 * Changes the crop of the video and converts positions that are stored as fractions of the cropped
 * picture. Both crops are reduced to valid rectangles first, then overlays and zooms are
 * recalculated, and blur strength and canvas crop follow from comparing the old project with the
 * new one.
 */
import type { CropRegion, Point, Rectangle } from '#contracts/base/geometry';
import type { BlurOverlay, ImageOverlay } from '#contracts/project/overlays';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import { FULL_CROP_REGION, isValidCrop } from '#render-model/frame/canvas-crop';
import { changeFrame } from '#render-model/overlays/overlay-frame';
import { keepBlurStrength } from './blur-strength';
import { keepCanvasCrop } from './canvas-crop';
import { changeEach, merge } from './pieces';
import type { RecordingProjectState as Project } from './recording-project';

const partOf = (crop: CropRegion | null): Rectangle => (isValidCrop(crop) ? crop : FULL_CROP_REGION);

/**
 * Crops the video. Blurred areas and manual zooms keep their place in the video. Texts and images keep their place in
 * the frame, and images their shape.
 */
export function cropVideo(document: Project, cropRegion: CropRegion | null): Project {
  const [before, after] = [partOf(document.cropRegion), partOf(cropRegion)];
  const [scaleX, scaleY] = [before.width / after.width, before.height / after.height];
  // If the crop goes from x 0, width 1 to x 0.25, width 0.5, a point at 0.5 stays at 0.5 and one
  // at 0.25 moves to 0. Results outside 0 to 1 aren't clamped, so a wider crop can bring them
  // back.
  const toNewCrop = ({ x, y }: Point): Point => ({
    x: x * scaleX + (before.x - after.x) / after.width,
    y: y * scaleY + (before.y - after.y) / after.height,
  });
  const keepPlace = (overlay: BlurOverlay): BlurOverlay =>
    merge(overlay, {
      ...toNewCrop(overlay),
      width: overlay.width * scaleX,
      height: overlay.height * scaleY,
    });
  const keepShape = (overlay: ImageOverlay) =>
    changeFrame(overlay, before.width / before.height, after.width / after.height);
  const keepZoomCenter = (zoom: ZoomPoint): ZoomPoint => {
    // Other zooms have no center that is tied to the video.
    if (zoom.mode !== 'manual' || zoom.zoomPositionMode !== 'video-based') return zoom;
    const center = toNewCrop({ x: zoom.centerX, y: zoom.centerY });
    return merge(zoom, { centerX: center.x, centerY: center.y });
  };
  const cropped = merge(document, {
    cropRegion,
    blurOverlays: changeEach(document.blurOverlays, keepPlace),
    imageOverlays: changeEach(document.imageOverlays, keepShape),
    zoomPoints: changeEach(document.zoomPoints, keepZoomCenter),
  });
  // `keepCanvasCrop` comes last and needs the new `cropRegion` in its second argument, because it
  // compares where the video lies before and after.
  return keepCanvasCrop(document, keepBlurStrength(document, cropped));
}
