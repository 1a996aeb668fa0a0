import type { Rectangle } from '#contracts/base/geometry';
import { getAnnotationStrokeOpacity } from '../overlays/annotation-render';
import { getBlurOverlayOpacity } from '../overlays/blur-overlay-render';
import { getImageOverlayState } from '../overlays/image-overlay-render';
import { isActiveAt } from '../overlays/overlay-time';
import { getTextOverlayOpacity } from '../text/text-overlay-render';
import type { FrameMoment, FrameScene } from './frame-scene';
import type { StagedFrame } from './stage-frame';

/**
 * Describes how a frame draws its source picture. Frames with equal pictures and descriptions look identical. Returns
 * null while pen strokes or a caption are visible, because they change constantly.
 */
export const describeFrame = (
  scene: FrameScene,
  { timeMs, effectTimeMs }: FrameMoment,
  { video, padding, borderRadius, camera, cursor }: StagedFrame,
  sourceRect: Rectangle,
): string | null => {
  const time = timeMs / 1000;
  const { annotationData, subtitleCaptions = [] } = scene;
  if (subtitleCaptions.some((caption) => isActiveAt(caption, time))) return null;
  if (
    annotationData?.strokes.some((stroke) => getAnnotationStrokeOpacity(stroke, effectTimeMs, annotationData.brush) > 0)
  ) {
    return null;
  }
  const overlays = [
    scene.blurOverlays.map((overlay) => isActiveAt(overlay, time) && getBlurOverlayOpacity(overlay, time)),
    scene.textOverlays.map((overlay) => isActiveAt(overlay, time) && getTextOverlayOpacity(overlay, time)),
    scene.imageOverlays.map((overlay) => isActiveAt(overlay, time) && getImageOverlayState(overlay, time)),
  ];
  // Rounds lengths to a ten-thousandth of a pixel, since springs approach their target ever more slowly.
  return JSON.stringify([sourceRect, video, padding, borderRadius, camera, cursor, overlays], (_, value) =>
    typeof value === 'number' ? Math.round(value * 10_000) : value,
  );
};
