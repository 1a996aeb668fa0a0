/*
 * An overlay's frame is the cropped picture of the clip where the overlay begins. The overlay's box is stored in
 * fractions of this frame.
 */
import type { Size } from '#contracts/base/geometry';
import type { VideoTime } from '#contracts/base/time-axes';
import type { ImageOverlay, Overlay } from '#contracts/project/overlays';
import { applyCropToCanvasReferenceDimensions } from '#render-model/frame/canvas-reference';
import { croppedAspectOf } from '#render-model/overlays/image-crop';
import { changeFrame, fillsHeight, isSameShape, resizeInPlace } from '#render-model/overlays/overlay-frame';
import {
  moveTextToFrame,
  normalizeTextOverlayGeometry,
  refitTextOverlay,
} from '#render-model/text/text-overlay-geometry';
import { TEXT_ANCHORS } from '#render-model/text/text-overlay-style';
import { derive, getClipDimensions, getReferenceVideoDimensions } from './derived';
import { changeEach, indexById, merge } from './pieces';
import type { RecordingProjectState as Project } from './recording-project';

/** Frame of a clip that isn't measured yet. */
export const UNKNOWN_FRAME: Size = { width: 1280, height: 720 };

type FramePieces = Parameters<typeof getClipDimensions>[0] & Pick<Project, 'cropRegion' | 'sourceVideoDimensions'>;

/** Returns the frame of an overlay that begins at the given time, in pixels of the clip. */
export const getFrameDimensions = (document: FramePieces, time: VideoTime): Size | null =>
  applyCropToCanvasReferenceDimensions(
    getClipDimensions(document, time) ?? getReferenceVideoDimensions(document),
    document.cropRegion,
  );

const aspectOf = (size: Size | null | undefined): number | null => (size ? size.width / size.height : null);

export const getFrameAspect = (document: FramePieces, time: VideoTime): number | null =>
  aspectOf(getFrameDimensions(document, time));

const FRAME_PIECES = [
  'videoSegments',
  'fillerBlocks',
  'cropRegion',
  'sourceDimensions',
  'sourceVideoDimensions',
] as const;

const withFrames = <Item extends Overlay>(document: FramePieces, overlays: readonly Item[]) =>
  changeEach(overlays, (overlay) => {
    const frameAspect = getFrameAspect(document, overlay.startTime);
    return frameAspect ? { ...overlay, frameAspect } : overlay;
  });

/**
 * Shrinks an image that is wider than its frame, for example after a move to a narrower clip. The stored size stays, in
 * case the frame becomes wider again.
 */
export const fitToOwnFrame = (overlay: ImageOverlay): ImageOverlay =>
  overlay.width > 1 && !fillsHeight(overlay)
    ? resizeInPlace(overlay, { width: 1, height: overlay.height / overlay.width })
    : overlay;

/*
 * Images and texts with the aspect ratio of the frame where each begins, so that they keep their shape over other
 * clips.
 */
export const getDrawnImages = derive(['imageOverlays', ...FRAME_PIECES], (document) =>
  withFrames(document, changeEach(document.imageOverlays, fitToOwnFrame)),
);
export const getDrawnTexts = derive(['textOverlays', ...FRAME_PIECES], (document) =>
  withFrames(document, document.textOverlays),
);

/** Corrects images of earlier versions, whose size was relative to the largest clip, with or without its crop. */
function correctFrame(document: Project, overlay: ImageOverlay): ImageOverlay {
  const pictureAspect = croppedAspectOf(overlay);
  const ownAspect = getFrameAspect(document, overlay.startTime);
  if (!pictureAspect || !ownAspect) return overlay;
  const largest = getReferenceVideoDimensions(document);
  const aspects = [ownAspect, aspectOf(applyCropToCanvasReferenceDimensions(largest, document.cropRegion))];
  const measuredBy = [...aspects, aspectOf(largest)].find(
    (aspect) => aspect && isSameShape((overlay.width * aspect) / overlay.height, pictureAspect),
  );
  return measuredBy && measuredBy !== ownAspect ? changeFrame(overlay, measuredBy, ownAspect) : overlay;
}

/** Keeps the shape of images that now begin in another clip, and fits text boxes to their frames. */
export function fitOverlays(document: Project, previous: Project): Project {
  const [imagesBefore, textsBefore] = [indexById(previous.imageOverlays), indexById(previous.textOverlays)];
  /** Returns the earlier size of an overlay's clip, or nothing if the overlay is new or the clip wasn't measured. */
  const getClipBefore = (before: Overlay | undefined) => before && getClipDimensions(previous, before.startTime);
  return merge(document, {
    imageOverlays: changeEach(document.imageOverlays, (overlay) => {
      const from = aspectOf(getClipBefore(imagesBefore.get(overlay.id)));
      const to = aspectOf(getClipDimensions(document, overlay.startTime));
      if (!to) return overlay;
      return from ? changeFrame(overlay, from, to) : correctFrame(document, overlay);
    }),
    textOverlays: changeEach(document.textOverlays, (overlay) => {
      const aspect = getFrameAspect(document, overlay.startTime);
      if (!aspect) return overlay;
      const before = textsBefore.get(overlay.id);
      const aspectBefore = getClipBefore(before) && getFrameAspect(previous, before!.startTime);
      // Corrects text boxes of earlier versions, whose size was relative to the largest clip. The text keeps the place
      // of its aligned edge.
      if (!aspectBefore)
        return normalizeTextOverlayGeometry(overlay, aspect, TEXT_ANCHORS[overlay.textAlign ?? 'center']);
      return aspectBefore === aspect ? refitTextOverlay(overlay, aspect) : moveTextToFrame(overlay, aspect);
    }),
  });
}
