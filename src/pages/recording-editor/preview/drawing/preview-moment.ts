import type { Overlay } from '#contracts/project/overlays';
import { getCachedImage } from '#render-model/base/image-cache';
import { rememberFor } from '#render-model/base/remember';
import { describeMoment, type MomentScene } from '#render-model/compose/describe-moment';
import type { FrameMoment, FrameScene } from '#render-model/compose/frame-scene';
import { isActiveAt } from '#render-model/overlays/overlay-time';
import { getSegmentSourceTimelineStartTime } from '#render-model/timeline/segment-sources';
import { cropVideo } from '../../document/crop-edits';
import { getDrawnPaddings } from '../../document/derived';
import { getDrawnBlurs } from '../../document/drawn-blurs';
import { getDrawnZooms } from '../../document/drawn-zooms';
import { getDrawnImages, getDrawnTexts } from '../../document/overlay-frames';
import { changeById } from '../../document/pieces';
import type { RecordingProjectState } from '../../document/recording-project';
import { getShownSubtitlePreset } from '../../transcript/text/derived-text';
import type { PreviewPosition } from '../playback/preview-position';
import type { PreviewInputs } from '../preview-inputs';
import type { PreviewBackground } from './preview-background';

const NONE: readonly never[] = [];

const uncrop = rememberFor((document: RecordingProjectState) => cropVideo(document, null));

/**
 * Returns the data for drawing one moment of the video. Leaves out zooms while the video is being cropped, which needs
 * the whole picture.
 */
export const toMomentScene = ({
  document,
  cursorData,
  cropTarget,
  prefersReducedMotion,
}: PreviewInputs): MomentScene => ({
  ...document,
  // While the video is being cropped, the canvas has the shape of the whole picture.
  ...(cropTarget !== 'screenshot' && getDrawnPaddings(document)),
  cursorData,
  prefersReducedMotion,
  zoomPoints: cropTarget === 'screenshot' ? NONE : getDrawnZooms(document),
});

export function describePreviewMoment(
  inputs: PreviewInputs,
  position: PreviewPosition,
  isPlaying: boolean,
): FrameMoment {
  const { segment, time, card } = position;
  const moment = describeMoment(toMomentScene(inputs), {
    sequenceTime: time,
    effectSourceTime: Math.max(0, getSegmentSourceTimelineStartTime(segment) + time - segment.startTime),
    outputTime: inputs.maps.videoToTimelineTime(time),
  });
  const snapCamera = !isPlaying || inputs.prefersReducedMotion || card !== null || moment.zoomState.isTransitioning;
  return { ...moment, snapCamera };
}

/** Returns the pictures that are already loaded. Calls `onLoad` when another one has arrived. */
export const loadPictures = (urls: readonly string[], onLoad: () => void): Map<string, CanvasImageSource> =>
  new Map(
    urls.flatMap((url) => {
      const image = url ? getCachedImage(url, onLoad) : null;
      return image ? [[url, image] as const] : [];
    }),
  );

/** Describes the project for drawing one frame. While paused, the selected overlay is shown without its fade. */
export function describeScene(
  inputs: PreviewInputs,
  { time, card }: PreviewPosition,
  frame: { isPlaying: boolean; background: PreviewBackground; onImageLoaded: () => void },
): FrameScene {
  const { document, cropTarget } = inputs;
  const { isPlaying, background, onImageLoaded } = frame;
  // Removes the fade of the selected overlay while paused. During playback, returns the document's own list, so that
  // mosaics can reuse their cached canvases.
  const shown = <Item extends Overlay>(overlays: readonly Item[], unfade: (overlay: Item) => Item): readonly Item[] => {
    const { selectedOverlayId } = inputs;
    return isPlaying || selectedOverlayId === null ? overlays : changeById(overlays, selectedOverlayId, unfade);
  };
  const isCroppingVideo = cropTarget === 'screenshot';
  const placed = isCroppingVideo ? uncrop(document) : document;
  const imageOverlays = card
    ? NONE
    : shown(getDrawnImages(document), (overlay) =>
        overlay.animation === 'fade' ? { ...overlay, animation: 'none' } : overlay,
      );
  return {
    ...background,
    layoutScale: 1,
    cropRegion: isCroppingVideo ? null : document.cropRegion,
    cursorData: isCroppingVideo ? null : inputs.cursorData,
    cursorSettings: document.cursorSettings,
    annotationData: card ? null : document.annotationData,
    // Blurs are also drawn below a title card, through which the video shows while the card fades.
    blurOverlays: getDrawnBlurs({
      blurOverlays: shown(placed.blurOverlays, (overlay) => ({ ...overlay, animationStyle: 'none' as const })),
      videoSegments: placed.videoSegments,
    }),
    imageOverlays,
    textOverlays: card
      ? NONE
      : shown(getDrawnTexts(document), (overlay) => ({ ...overlay, animationStyle: 'none' as const })),
    subtitleCaptions: card ? NONE : inputs.subtitleCaptions,
    subtitlePreset: getShownSubtitlePreset(document),
    images: loadPictures(
      imageOverlays.filter((overlay) => isActiveAt(overlay, time)).map(({ src }) => src),
      onImageLoaded,
    ),
  };
}
