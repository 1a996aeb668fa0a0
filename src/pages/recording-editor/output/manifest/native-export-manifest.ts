import { getOwn } from '#contracts/base/get-own';
import type { OutputTime, VideoTime } from '#contracts/base/time-axes';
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
import { isFiniteNumber } from '#render-model/base/numbers';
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
type PlaceSpans = <Item extends { startTime: VideoTime; endTime: VideoTime }>(items: readonly Item[]) => Item[];

const BOUNDARY_TOLERANCE_SECONDS = 0.000001;
const NO_PADDING = 0.0001;
const SHARE_AUDIO = { targetBitrate: 128_000, targetSampleRate: 48_000 };

/**
 * Returns a function that converts the times of items from the video track to the finished video, with its cuts, speeds
 * and title cards. Items that begin before the video keep their lead, so that they have faded in by the first frame.
 */
const createSpanPlacer = (projection: Projection): PlaceSpans => {
  const findEntry = (time: VideoTime) =>
    projection.find(({ segment }) => time < segment.endTime - BOUNDARY_TOLERANCE_SECONDS);
  const place = (time: VideoTime): OutputTime => {
    const entry = findEntry(time);
    const { segment, outputStartTime, speed } = entry ?? projection.at(-1)!;
    const seconds = (time - segment.startTime) / speed;
    return outputStartTime + (entry === projection[0] ? seconds : Math.max(0, seconds));
  };
  const placeEnd = (time: VideoTime): OutputTime => {
    const entry = findEntry(time);
    const isBeforeCut = entry && entry.segment.endTime - time < BEFORE_CUT_SECONDS + BOUNDARY_TOLERANCE_SECONDS;
    return isBeforeCut ? entry.outputEndTime - BEFORE_CUT_SECONDS : place(time);
  };
  return (items) =>
    projection.length === 0
      ? [...items]
      : items.map((item) => ({ ...item, startTime: place(item.startTime), endTime: placeEnd(item.endTime) }));
};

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
  durationSeconds: computeSceneTimelineSeconds(scene),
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
  placeSpans: PlaceSpans,
): ExportOverlayPlan {
  const findAsset = (kind: string) => entries.find((entry) => entry.kind === kind)?.durableSource ?? null;
  return {
    subtitleCaptions: placeSpans(scene.subtitleCaptions),
    ...(scene.subtitlePreset && { subtitlePreset: scene.subtitlePreset }),
    imageOverlays: placeSpans(scene.imageOverlays),
    textOverlays: placeSpans(scene.textOverlays),
    blurOverlays: placeSpans(scene.blurOverlays),
    annotationData: projectAnnotations(scene.annotationData, projection),
    fillerBlocks: timeFillerBlocks(scene.fillerBlocks, projection),
    wallpaperPath: findAsset(scene.settings.background.wallpaperUploadUrl ? 'wallpaper-upload' : 'wallpaper-library'),
    backgroundRasterPath: findAsset('wallpaper-effects-background'),
  };
}

/**
 * Creates the manifest for the native helper from a scene that `adaptSceneToHelper` has adapted, and whose media are
 * files. The manifest shares objects with the scene, so it must only be serialised.
 */
export function buildNativeExportManifest({ scene, assetManifest }: CollectedExportAssets): NativeExportManifest {
  const projection = buildExportTimelineProjection(scene.videoSegments, scene.fillerBlocks);
  const placeSpans = createSpanPlacer(projection);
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
    overlayPlan: buildOverlayPlan(scene, assetManifest, projection, placeSpans),
    cameraPlan: {
      cameraSegments: placeSpans(scene.cameraSegments),
      cameraSettingsById: scene.cameraSettingsById,
      hiddenCameraSegmentIds: scene.hiddenCameraSegmentIds,
    },
  };
}
