import type { RecordingTime, VideoTime } from '#contracts/base/time-axes';
import type { Overlay } from '#contracts/project/overlays';
import { createCutFreeTest } from '#export-engine/plan/frame-at';
import { getCachedImage } from '#render-model/base/image-cache';
import { rememberFor, rememberRecent } from '#render-model/base/remember';
import type { FrameMoment, FrameScene } from '#render-model/compose/frame-scene';
import type { CursorEndEffectTiming } from '#render-model/cursor/cursor-end-effects';
import { getCursorSegmentVisibilityTransition } from '#render-model/cursor/cursor-segment-visibility';
import { isActiveAt } from '#render-model/overlays/overlay-time';
import { getSegmentSourceTimelineStartTime } from '#render-model/timeline/segment-sources';
import { getSegmentBorderRadiusAtTime, getSegmentPaddingAtTime } from '#render-model/timeline/segment-style';
import type { TimeMaps } from '#render-model/timeline/time-maps';
import { buildExportTimelineProjection, getCursorEndEffectTiming } from '#render-model/timeline/timeline-projection';
import { getZoomStateAtTime, type ZoomState } from '#render-model/zoom/zoom-state';
import { cropVideo } from '../../document/crop-edits';
import { getDrawnBlurs } from '../../document/drawn-blurs';
import { changeById } from '../../document/pieces';
import type { RecordingProjectState } from '../../document/recording-project';
import type { PreviewPosition } from '../playback/preview-position';
import type { PreviewInputs } from '../preview-inputs';
import type { PreviewBackground } from './preview-background';

const NEAR_CUT_SECONDS = 0.0005;
const NONE: readonly never[] = [];

const uncrop = rememberFor((document: RecordingProjectState) => cropVideo(document, null));
const toSet = rememberFor((ids: readonly string[]) => new Set(ids));

const getProjection = rememberRecent(({ sortedSegments, validFillerBlocks }: TimeMaps) =>
  buildExportTimelineProjection(sortedSegments, validFillerBlocks),
);
const getCutFreeTest = rememberRecent(({ sortedSegments }: TimeMaps) =>
  createCutFreeTest(sortedSegments, NEAR_CUT_SECONDS),
);

export function getPreviewZoomState(inputs: PreviewInputs, time: RecordingTime): ZoomState {
  const { document, cursorData, prefersReducedMotion, maps, cropTarget } = inputs;
  return getZoomStateAtTime(
    // The video's crop is edited against the whole picture.
    cropTarget === 'screenshot' ? NONE : document.zoomPoints,
    time,
    cursorData,
    undefined,
    prefersReducedMotion,
    getCutFreeTest(maps),
    document.cursorSettings,
    document.cropRegion,
  );
}

/** Null without an end effect: laying a long project out for nothing would delay the frame after each edit. */
function getEndEffectTiming({ document, maps }: PreviewInputs, time: VideoTime): CursorEndEffectTiming | null {
  const { cursorSettings } = document;
  if (!cursorSettings.loopCursorPosition && !cursorSettings.freezeAtEnd) return null;
  return getCursorEndEffectTiming(getProjection(maps), 1000 * maps.videoToTimelineTime(time), cursorSettings) ?? null;
}

export function describeMoment(inputs: PreviewInputs, position: PreviewPosition, isPlaying: boolean): FrameMoment {
  const { document, maps } = inputs;
  const { segment, time } = position;
  const { video } = document.settings;
  const recordingTime = Math.max(0, getSegmentSourceTimelineStartTime(segment) + time - segment.startTime);
  const zoomState = getPreviewZoomState(inputs, recordingTime);
  const style = { segments: maps.sortedSegments, segmentPaddingById: document.segmentPaddingById, time };
  return {
    ...getCursorSegmentVisibilityTransition(
      maps.sortedSegments,
      toSet(document.hiddenCursorSegmentIds),
      1000 * time,
      (start) => 1000 * getSegmentSourceTimelineStartTime(start),
    ),
    timeMs: 1000 * time,
    effectTimeMs: 1000 * recordingTime,
    zoomState,
    isAutoZoom: zoomState.zoomMode === 'auto',
    snapCamera: !isPlaying || inputs.prefersReducedMotion || position.card !== null || zoomState.isTransitioning,
    cursorEndEffectTiming: getEndEffectTiming(inputs, time),
    padding: getSegmentPaddingAtTime({ ...style, defaultPadding: video.padding }),
    borderRadius: getSegmentBorderRadiusAtTime({ ...style, defaultBorderRadius: video.borderRadius }),
  };
}

/** Those of the pictures that have arrived. */
export const loadPictures = (urls: readonly string[], onLoad: () => void): Map<string, CanvasImageSource> =>
  new Map(
    urls.flatMap((url) => {
      const image = url ? getCachedImage(url, onLoad) : null;
      return image ? [[url, image] as const] : [];
    }),
  );

/** The project as one frame needs it. While paused, the selected overlay shows without its fade. */
export function describeScene(
  inputs: PreviewInputs,
  { time, card }: PreviewPosition,
  isPlaying: boolean,
  background: PreviewBackground,
  onImageLoaded: () => void,
): FrameScene {
  const { document, maps, cropTarget } = inputs;
  // Playing passes on the document's own lists: mosaics keep their canvases with the list.
  const shown = <Item extends Overlay>(overlays: readonly Item[], unfade: (overlay: Item) => Item): readonly Item[] => {
    const { selectedOverlayId } = inputs;
    return isPlaying || selectedOverlayId === null ? overlays : changeById(overlays, selectedOverlayId, unfade);
  };
  const isCroppingVideo = cropTarget === 'screenshot';
  const placed = isCroppingVideo ? uncrop(document) : document;
  const imageOverlays = card
    ? NONE
    : shown(placed.imageOverlays, (overlay) =>
        overlay.animation === 'fade' ? { ...overlay, animation: 'none' } : overlay,
      );
  const [first] = maps.sortedSegments;
  return {
    ...background,
    layoutScale: 1,
    cropRegion: isCroppingVideo ? null : document.cropRegion,
    cursorData: isCroppingVideo ? null : inputs.cursorData,
    cursorSettings: document.cursorSettings,
    cursorLoopTargetMs: first && 1000 * getSegmentSourceTimelineStartTime(first),
    annotationData: card ? null : document.annotationData,
    // Also under a title card, which lets the video through while it comes and goes.
    blurOverlays: getDrawnBlurs({
      blurOverlays: shown(placed.blurOverlays, (overlay) => ({ ...overlay, animationStyle: 'none' as const })),
      videoSegments: placed.videoSegments,
    }),
    imageOverlays,
    textOverlays: card
      ? NONE
      : shown(document.textOverlays, (overlay) => ({ ...overlay, animationStyle: 'none' as const })),
    subtitleCaptions: card ? NONE : inputs.subtitleCaptions,
    subtitlePreset: document.activeSubtitlePreset,
    images: loadPictures(
      imageOverlays.filter((overlay) => isActiveAt(overlay, time)).map(({ src }) => src),
      onImageLoaded,
    ),
  };
}
