/*
 * Prepares the images and texts of a scene for clips of different shapes. Each overlay is compared
 * with the clips it covers, and if the shape it was laid out for differs from one of them, it
 * loses its animation, is cut at the clip borders and is fitted to each clip. Other overlays pass
 * through as they are, and so does the rest of the scene.
 */
import type { ExportScene } from '#contracts/export/export-scene';
import type { ImageOverlay, Overlay, TextOverlay } from '#contracts/project/overlays';
import type { VideoSegment } from '#contracts/project/video-segment';
import { resolveImageAnimationSettings } from '#render-model/overlays/image-animation';
import { fitImageOverlay, isSameShape } from '#render-model/overlays/overlay-frame';
import { OVERLAY_FIRST_FRAME_EPSILON_SECONDS } from '#render-model/overlays/overlay-time';
import { fitTextOverlay } from '#render-model/text/text-overlay-geometry';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { spansOverlap } from '#render-model/timeline/timeline-time';
import { BEFORE_CUT_SECONDS } from '../../document/drawn-blurs';
import { getCroppedSegmentSize } from '../start/export-scene';

/** Removes the animation of an image, which then appears when the animation would have started. */
function withoutAnimation(image: ImageOverlay): ImageOverlay {
  const { type, delay } = resolveImageAnimationSettings(image.animation, image.animationSettings);
  // An image that starts with the video is not moved. Any other animated one is: with a start of 2
  // s and a delay of 0.5 s, it now starts at 2.5 s.
  const isDelayed = type !== 'none' && image.startTime > OVERLAY_FIRST_FRAME_EPSILON_SECONDS;
  return { ...image, animation: 'none', startTime: image.startTime + (isDelayed ? delay : 0) };
}

/**
 * Splits images and texts that cross into a clip with another aspect ratio, where the native helper would distort them.
 * The parts have no animation, because it would play again at every cut.
 */
export function splitOverlaysByShape(scene: ExportScene): ExportScene {
  const segments = sortByStartTime(scene.videoSegments);
  const aspectOf = (segment: VideoSegment): number => {
    const { width, height } = getCroppedSegmentSize(scene, segment);
    return width / height;
  };
  const findCovered = (overlay: Overlay) => segments.filter((segment) => spansOverlap(segment, overlay));
  const changesShape = (overlay: Overlay): boolean => {
    const { frameAspect } = overlay;
    // An overlay without a stored aspect is never split, nor is one that covers no clip.
    return Boolean(frameAspect) && findCovered(overlay).some((one) => !isSameShape(aspectOf(one), frameAspect!));
  };
  // An overlay from 3 to 8 s over clips from 0 to 5 and from 5 to 10 s becomes two parts: one from
  // 3 s to just before 5, and one from 5 to 8 s. The clip's id keeps the ids of the parts
  // distinct.
  const split = <Item extends Overlay>(overlay: Item, fitTo: (overlay: Item, aspect: number) => Item): Item[] =>
    findCovered(overlay).map((segment) => ({
      ...fitTo(overlay, aspectOf(segment)),
      id: `${overlay.id}:${segment.id}`,
      frameAspect: aspectOf(segment),
      startTime: Math.max(overlay.startTime, segment.startTime),
      endTime: Math.min(overlay.endTime, segment.endTime - BEFORE_CUT_SECONDS),
    }));
  // Unlike an image, a text keeps its start time.
  const still = (text: TextOverlay): TextOverlay => ({ ...text, animationStyle: 'none' });
  // `split` looks up the covered clips again after the animation is gone, since the delay may have
  // moved an image's start past the first of them.
  return {
    ...scene,
    imageOverlays: scene.imageOverlays.flatMap((image) =>
      changesShape(image) ? split(withoutAnimation(image), fitImageOverlay) : image,
    ),
    textOverlays: scene.textOverlays.flatMap((text) =>
      changesShape(text) ? split(still(text), fitTextOverlay) : text,
    ),
  };
}
