/* An overlay's box is in fractions of what the crop leaves of the clip in which the overlay begins. */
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

/** Stands in for that of a clip that isn't measured yet. */
export const UNKNOWN_FRAME: Size = { width: 1280, height: 720 };

type FramePieces = Parameters<typeof getClipDimensions>[0] & Pick<Project, 'cropRegion' | 'sourceVideoDimensions'>;

/** The frame of an overlay that begins at a time, in pixels of the clip. */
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
 * A picture that came to a narrower clip, or that a crop has left less room, is smaller there. It keeps its size for the
 * way back.
 */
export const fitToOwnFrame = (overlay: ImageOverlay): ImageOverlay =>
  overlay.width > 1 && !fillsHeight(overlay)
    ? resizeInPlace(overlay, { width: 1, height: overlay.height / overlay.width })
    : overlay;

/* As they are drawn: in their own shape, also over a clip of another one. */
export const getDrawnImages = derive(['imageOverlays', ...FRAME_PIECES], (document) =>
  withFrames(document, changeEach(document.imageOverlays, fitToOwnFrame)),
);
export const getDrawnTexts = derive(['textOverlays', ...FRAME_PIECES], (document) =>
  withFrames(document, document.textOverlays),
);

/** Pictures were once measured by the largest clip, also without its crop. Such a box is taken to its own frame. */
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

/** Keeps pictures in shape that come to begin in another clip, and fits the box of each text to its frame. */
export function fitOverlays(document: Project, previous: Project): Project {
  const [imagesBefore, textsBefore] = [indexById(previous.imageOverlays), indexById(previous.textOverlays)];
  /** Null for an overlay that is new, and while its clip wasn't measured. */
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
      // Boxes were once measured by the largest clip. The words stay where they began or ended in such a one.
      if (!aspectBefore)
        return normalizeTextOverlayGeometry(overlay, aspect, TEXT_ANCHORS[overlay.textAlign ?? 'center']);
      return aspectBefore === aspect ? refitTextOverlay(overlay, aspect) : moveTextToFrame(overlay, aspect);
    }),
  });
}
