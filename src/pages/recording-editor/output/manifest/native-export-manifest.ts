import { getOwn } from '#contracts/base/get-own';
import type { VideoTime } from '#contracts/base/time-axes';
import type { CameraSegment } from '#contracts/capture/camera-bubble';
import type { ExportAssetManifest } from '#contracts/export/export-job';
import type { ExportScene } from '#contracts/export/export-scene';
import {
  type ExportAudioPlan,
  type ExportOverlayPlan,
  type ExportSegmentPlan,
  type ExportVideoPlan,
  NATIVE_EXPORT_MANIFEST_VERSION,
  type NativeExportManifest,
  type TimedFillerBlock,
} from '#contracts/export/native-export-manifest';
import type { AudioSettings } from '#contracts/project/audio-settings';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { SubtitleCaption } from '#contracts/project/subtitles';
import { isFiniteNumber } from '#render-model/base/numbers';
import { firstIndexWhere } from '#render-model/base/search';
import { LATE_PICTURE_SECONDS } from '#render-model/frame/camera-bubble-track';
import { applyCropToCanvasReferenceDimensions } from '#render-model/frame/canvas-reference';
import { compareFillersWithinSequence } from '#render-model/timeline/filler-blocks';
import {
  buildExportTimelineProjection,
  type ExportTimelineProjectionEntry,
} from '#render-model/timeline/timeline-projection';
import { computeSceneTimelineSeconds } from '#render-model/timeline/timeline-time';
import { BEFORE_CUT_SECONDS } from '../../document/drawn-blurs';
import type { CollectedExportAssets } from '../start/collect-export-assets';
import { projectAnnotations } from './project-annotations';
import { buildQualityPlan } from './quality-plan';
import { resolveCursorFrames, resolveStyleFrames, resolveZoomFrames } from './resolved-frames';

type Projection = readonly ExportTimelineProjectionEntry[];

/** Converts times from the video track to the finished video, with its cuts, speeds and title cards. */
interface TimePlacer {
  placeStart(time: VideoTime): number;
  placeEnd(time: VideoTime): number;
}

const BOUNDARY_TOLERANCE_SECONDS = 0.000001;
const NO_PADDING = 0.0001;
/**
 * Time by which clips and their source frames begin before the exported frames that first show them. If both began at
 * the same time, a rounding error could show a frame that was cut away, or leave out a blur.
 */
const FRAME_LEAD_SECONDS = 0.0002;
const SHARE_AUDIO = { targetBitrate: 128_000, targetSampleRate: 48_000 };

/** Lets the first clip begin later in its source, and all other clips earlier in the finished video. */
const advanceClips = (projection: Projection): Projection =>
  projection.map((entry, index) => ({
    ...entry,
    ...(index === 0
      ? { sourceStartTime: entry.sourceStartTime + FRAME_LEAD_SECONDS * entry.speed }
      : { outputStartTime: entry.outputStartTime - FRAME_LEAD_SECONDS }),
    outputEndTime: entry.outputEndTime - FRAME_LEAD_SECONDS,
  }));

/**
 * An item begins with the clip after a gap or title card, and ends with the clip before it. Beyond the ends of the video,
 * times continue, so that no fade lies over its first or last frames.
 */
const createTimePlacer = (projection: Projection): TimePlacer => {
  const [first, last] = [projection[0], projection.at(-1)];
  if (!first || !last) return { placeStart: (time) => time, placeEnd: (time) => time };
  const place = (time: VideoTime, { segment, outputStartTime, speed }: ExportTimelineProjectionEntry) =>
    outputStartTime + (time - segment.startTime) / speed;
  return {
    placeStart(time) {
      const index = firstIndexWhere(projection, ({ segment }) => time < segment.endTime - BOUNDARY_TOLERANCE_SECONDS);
      const entry = projection[index] ?? last;
      const placed = place(time, entry);
      return (entry === first ? placed : Math.max(placed, entry.outputStartTime)) - FRAME_LEAD_SECONDS;
    },
    placeEnd(time) {
      const next = firstIndexWhere(projection, ({ segment }) => time <= segment.startTime + BOUNDARY_TOLERANCE_SECONDS);
      const entry = projection[next - 1] ?? first;
      const isAtCut = entry !== last && entry.segment.endTime - time < BEFORE_CUT_SECONDS + BOUNDARY_TOLERANCE_SECONDS;
      return isAtCut ? entry.outputEndTime - FRAME_LEAD_SECONDS - BEFORE_CUT_SECONDS : place(time, entry);
    },
  };
};

/**
 * Moves starts that lie before the first frame only because of the lead. A media timeline may refuse negative times.
 * Earlier starts belong to items that are already visible in that frame, and stay.
 */
const startWithVideo = ({ placeStart, placeEnd }: TimePlacer): TimePlacer => ({
  placeStart(time) {
    const placed = placeStart(time);
    return placed < -FRAME_LEAD_SECONDS - BOUNDARY_TOLERANCE_SECONDS ? placed : Math.max(0, placed);
  },
  placeEnd,
});

const placeSpans = <Item extends { startTime: VideoTime; endTime: VideoTime }>(
  items: readonly Item[],
  { placeStart, placeEnd }: TimePlacer,
): Item[] => items.map((item) => ({ ...item, startTime: placeStart(item.startTime), endTime: placeEnd(item.endTime) }));

const placeWords = ({ lines, ...caption }: SubtitleCaption, { placeStart, placeEnd }: TimePlacer): SubtitleCaption => ({
  ...caption,
  lines: lines.map((line) =>
    line.map((word) => ({
      ...word,
      timelineStart: placeStart(word.timelineStart),
      timelineEnd: placeEnd(word.timelineEnd),
    })),
  ),
});

function planSegment({ segmentPaddingById }: ExportScene, entry: ExportTimelineProjectionEntry): ExportSegmentPlan {
  const { segment, sourceStartTime, sourceEndTime, outputStartTime, outputEndTime } = entry;
  const padding = getOwn(segmentPaddingById, segment.id);
  return {
    segmentId: segment.id,
    sourceIndex: segment.sourceIndex ?? 0,
    sourceStartTime,
    sourceEndTime,
    outputStartTime,
    outputEndTime,
    ...(segment.speed !== undefined && { speed: segment.speed }),
    ...(isFiniteNumber(padding) && { padding, ...(Math.abs(padding) <= NO_PADDING && { borderRadius: 0 }) }),
  };
}

const buildVideoPlan = (scene: ExportScene, projection: Projection): ExportVideoPlan => ({
  sourceVideoPath: scene.videoSrc,
  sourceVideoPaths: scene.videoSources,
  durationSeconds: computeSceneTimelineSeconds(scene) - FRAME_LEAD_SECONDS,
  segments: projection.map((entry) => planSegment(scene, entry)),
  cropRegion: scene.cropRegion,
  zoomPoints: scene.zoomPoints,
  resolvedZoomFrames: resolveZoomFrames(scene, projection),
  resolvedVideoStyleFrames: resolveStyleFrames(scene, projection),
  cursorData: scene.cursorData,
  resolvedCursorFrames: resolveCursorFrames(scene, projection),
  cursorSettings: scene.cursorSettings,
  hiddenCursorSegmentIds: scene.hiddenCursorSegmentIds,
});

const isDefaultAudioSettings = ({ volume, fadeOutEnabled, endVolume, fadeDuration, audioDelay = 0 }: AudioSettings) =>
  volume === 100 && !fadeOutEnabled && endVolume === 100 && fadeDuration === 0 && audioDelay === 0;

function buildAudioPlan(scene: ExportScene): ExportAudioPlan {
  const { audioTrackMode, audioTrackSettings, videoAudioSegmentSettingsById, mutedVideoAudioSegmentIds } = scene;
  const isShare = scene.exportSettings.compression === 'share';
  const renderSilence = isShare && !scene.includeAudioTrack;
  const includeAudioTrack = scene.exportSettings.format !== 'gif' && (scene.includeAudioTrack || renderSilence);
  const isAudible = includeAudioTrack && !renderSilence;
  const isUntouched =
    audioTrackMode === 'video' &&
    scene.videoSources.length === 1 &&
    scene.voiceoverSegments.length === 0 &&
    mutedVideoAudioSegmentIds.length === 0 &&
    [audioTrackSettings, ...Object.values(videoAudioSegmentSettingsById)].every(isDefaultAudioSettings);
  return {
    includeAudioTrack,
    renderSilence,
    audioTrackMode,
    sourceAudioPath: isAudible ? scene.videoSrc : null,
    sourceAudioPaths: isAudible ? scene.videoSources : [],
    copySourceAudio: isAudible && isUntouched,
    audioTrackSettings,
    videoAudioSegmentSettingsById,
    mutedVideoAudioSegmentIds,
    voiceoverSegments: isAudible ? scene.voiceoverSegments : [],
    forceReencode: isShare,
    ...(isShare && SHARE_AUDIO),
  };
}

function timeFillerBlocks(fillers: readonly FillerBlock[], projection: Projection): TimedFillerBlock[] {
  const ordered = fillers.toSorted(compareFillersWithinSequence);
  return [0, ...projection.map(({ outputEndTime }) => outputEndTime)].flatMap((slotStart, slot) => {
    let time: number = slotStart;
    return ordered
      .filter(({ sequenceIndex }) => sequenceIndex === slot)
      .map((filler) => {
        const duration = Math.max(0, filler.duration) || 0;
        const startOutputTime = time;
        time += duration;
        const ends = { disableEnterAnimation: slot === 0, disableExitAnimation: slot === projection.length };
        return { ...filler, duration, startOutputTime, endOutputTime: time, ...ends };
      });
  });
}

function buildOverlayPlan(
  scene: ExportScene,
  { entries }: ExportAssetManifest,
  projection: Projection,
  leadingPlacer: TimePlacer,
): ExportOverlayPlan {
  const placer = startWithVideo(leadingPlacer);
  const findAsset = (kind: string) => entries.find((entry) => entry.kind === kind)?.durableSource ?? null;
  return {
    subtitleCaptions: placeSpans(scene.subtitleCaptions, placer).map((caption) => placeWords(caption, placer)),
    ...(scene.subtitlePreset && { subtitlePreset: scene.subtitlePreset }),
    imageOverlays: placeSpans(scene.imageOverlays, placer),
    textOverlays: placeSpans(scene.textOverlays, placer),
    blurOverlays: placeSpans(scene.blurOverlays, leadingPlacer),
    annotationData: projectAnnotations(scene.annotationData, projection),
    fillerBlocks: timeFillerBlocks(scene.fillerBlocks, projection),
    wallpaperPath: findAsset(scene.settings.background.wallpaperUploadUrl ? 'wallpaper-upload' : 'wallpaper-library'),
    backgroundRasterPath: findAsset('wallpaper-effects-background'),
  };
}

/**
 * Lets camera clips that touch go on touching, also over a title card. Otherwise, the camera bubble would be animated
 * again at every cut. A clip that no visible camera follows ends before the card, through which it would be seen as the
 * card fades out.
 */
function placeCameras(scene: ExportScene, { placeStart, placeEnd }: TimePlacer): CameraSegment[] {
  const { cameraSegments, cameraSettingsById, hiddenCameraSegmentIds } = scene;
  const placed = placeSpans(cameraSegments, { placeStart, placeEnd: placeStart });
  const starts = placed
    .filter(({ id }) => !hiddenCameraSegmentIds.includes(id) && getOwn(cameraSettingsById, id)?.showCamera !== false)
    .map(({ startTime }) => startTime);
  return placed.map((camera, index) => {
    const isFollowed = starts.some(
      (start) => start >= camera.endTime - BOUNDARY_TOLERANCE_SECONDS && start <= camera.endTime + LATE_PICTURE_SECONDS,
    );
    return isFollowed
      ? camera
      : { ...camera, endTime: Math.min(camera.endTime, placeEnd(cameraSegments[index]!.endTime)) };
  });
}

/**
 * Creates the manifest for the native helper from a scene that `adaptSceneToHelper` has adapted, and whose media are
 * files. The manifest shares objects with the scene, so it must only be serialised.
 */
export function buildNativeExportManifest({ scene, assetManifest }: CollectedExportAssets): NativeExportManifest {
  const unshifted = buildExportTimelineProjection(scene.videoSegments, scene.fillerBlocks);
  const [projection, placer] = [advanceClips(unshifted), createTimePlacer(unshifted)];
  const { placeStart } = startWithVideo(placer);
  const canvasReferenceDimensions =
    scene.settings.video.aspectRatio === 'fit'
      ? applyCropToCanvasReferenceDimensions(
          scene.canvasReferenceDimensions ?? scene.sourceVideoDimensions,
          scene.cropRegion,
        )
      : scene.canvasReferenceDimensions;
  return {
    manifestVersion: NATIVE_EXPORT_MANIFEST_VERSION,
    architectureVersion: 'native-helper-v1',
    projectName: scene.projectName,
    scene: { ...scene, canvasReferenceDimensions },
    assetManifest,
    qualityPlan: buildQualityPlan(scene.exportSettings),
    videoPlan: buildVideoPlan(scene, projection),
    audioPlan: buildAudioPlan(scene),
    overlayPlan: buildOverlayPlan(scene, assetManifest, projection, placer),
    cameraPlan: {
      cameraSegments: placeCameras(scene, { placeStart, placeEnd: placer.placeEnd }),
      cameraSettingsById: scene.cameraSettingsById,
      hiddenCameraSegmentIds: scene.hiddenCameraSegmentIds,
    },
  };
}
