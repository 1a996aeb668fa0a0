/*
 * Describes an export for the native helper as one manifest: the whole scene, its assets, the
 * quality settings, and plans for video, audio, overlays and camera. The plans take many fields
 * from `ExportScene` through `Pick`, so a changed field type there changes them too, and such a
 * field occurs both in `scene` and in its plan. The plans for video, audio and overlays add fields
 * of their own, such as segments placed in source and output time. `ExportStartRequest` refers to
 * a manifest only by its path and version.
 */
import type { RecordingResolution } from '../application/preferences';
import type { OutputTime, OutputTimeMs, SourceTime } from '../base/time-axes';
import type { AnnotationDocument } from '../capture/annotation-document';
import type { FillerBlock } from '../project/filler-block';
import type { ExportAssetManifest } from './export-job';
import type { ExportCompression, ExportScene, ExportSettings } from './export-scene';

export const NATIVE_EXPORT_MANIFEST_VERSION = 1;

/**
 * As a type alias, this can be assigned to the `Record<string, unknown>` of
 * `ExportStartRequest.qualityPlan`; an interface without an index signature couldn't. The fields
 * are independent unions, so the type also accepts `format: 'mp4'` with `videoCodec: 'gif'`; code
 * that builds a plan must keep them matched.
 */
export type ExportQualityPlan = {
  format: ExportSettings['format'];
  videoCodec: 'h264' | 'gif';
  audioCodec: 'aac-lc' | 'none';
  frameRate: number;
  resolution: RecordingResolution;
  compression: ExportCompression;
  profile: 'high' | 'none';
  pixelFormat: 'bgra';
  colorSpace: 'bt709' | 'srgb';
  estimatedVideoBitrateMbps: number;
  keyFrameIntervalSeconds: number;
  allowHardwareEncode: boolean;
};

export interface ExportSegmentPlan {
  segmentId: string;
  sourceIndex: number;
  sourceStartTime: SourceTime;
  sourceEndTime: SourceTime;
  outputStartTime: OutputTime;
  outputEndTime: OutputTime;
  speed?: number;
  /** Set only if the segment's padding differs from the project's. */
  padding?: number;
  borderRadius?: number;
}

export interface ResolvedZoomFrame {
  /**
   * In milliseconds, unlike the `OutputTime` of segments and filler blocks, so convert before
   * comparing the two.
   */
  timestamp: OutputTimeMs;
  /** Horizontal centre in pixels of the output canvas. */
  centerX: number;
  centerY: number;
  zoom: number;
  cameraOverlayBlend: number;
  isAutoZoom: boolean;
  snapToVideoEdge: boolean;
  snapToVideoEdgePadding: number | null;
}

/** The frame's style. Lengths are in pixels of the reference canvas, which fits into 1920 × 1080. */
export interface ResolvedVideoStyleFrame {
  timestamp: OutputTimeMs;
  padding: number;
  borderRadius: number;
}

export interface ResolvedCursorFrame {
  timestamp: OutputTimeMs;
  x: number;
  y: number;
  pressed: boolean;
  visible: boolean;
  cursorType: string;
  opacity: number;
  scale: number;
}

export interface ExportVideoPlan
  extends Pick<ExportScene, 'cropRegion' | 'zoomPoints' | 'cursorData' | 'cursorSettings' | 'hiddenCursorSegmentIds'> {
  sourceVideoPath: string;
  sourceVideoPaths: string[];
  durationSeconds: number;
  segments: ExportSegmentPlan[];
  resolvedZoomFrames: ResolvedZoomFrame[] | null;
  resolvedVideoStyleFrames: ResolvedVideoStyleFrame[] | null;
  resolvedCursorFrames: ResolvedCursorFrame[] | null;
}

export interface ExportAudioPlan
  extends Pick<
    ExportScene,
    | 'includeAudioTrack'
    | 'audioTrackMode'
    | 'audioTrackSettings'
    | 'videoAudioSegmentSettingsById'
    | 'mutedVideoAudioSegmentIds'
    | 'voiceoverSegments'
  > {
  /** True for shared videos, which need a sound track even without any sound. */
  renderSilence: boolean;
  sourceAudioPath: string | null;
  sourceAudioPaths: string[];
  copySourceAudio: boolean;
  forceReencode: boolean;
  /** Bits per second. */
  targetBitrate?: number;
  targetSampleRate?: number;
}

/**
 * The scene's filler blocks lack these output times, so they can't be passed to the overlay plan
 * as they are.
 */
export interface TimedFillerBlock extends FillerBlock {
  startOutputTime: OutputTime;
  endOutputTime: OutputTime;
  disableEnterAnimation: boolean;
  disableExitAnimation: boolean;
}

export interface ExportOverlayPlan
  extends Pick<ExportScene, 'subtitleCaptions' | 'subtitlePreset' | 'imageOverlays' | 'textOverlays' | 'blurOverlays'> {
  /** The freehand strokes, with times in the finished video. */
  annotationData: AnnotationDocument | null;
  fillerBlocks: TimedFillerBlock[];
  wallpaperPath: string | null;
  backgroundRasterPath: string | null;
}

type ExportCameraPlan = Pick<ExportScene, 'cameraSegments' | 'cameraSettingsById' | 'hiddenCameraSegmentIds'>;

/** Instructions for the native helper process that renders an export. */
export interface NativeExportManifest {
  /**
   * The literal type follows the constant: once that is raised to 2, code that still writes a
   * literal 1 no longer compiles.
   */
  manifestVersion: typeof NATIVE_EXPORT_MANIFEST_VERSION;
  architectureVersion: 'native-helper-v1';
  projectName: string;
  /** Everything that the helper draws. */
  scene: ExportScene;
  assetManifest: ExportAssetManifest;
  qualityPlan: ExportQualityPlan;
  videoPlan: ExportVideoPlan;
  audioPlan: ExportAudioPlan;
  overlayPlan: ExportOverlayPlan;
  cameraPlan: ExportCameraPlan;
}
