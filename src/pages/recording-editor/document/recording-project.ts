import type { RecordingResolution } from '#contracts/application/preferences';
import type { CropRegion, Size } from '#contracts/base/geometry';
import type { VideoTime } from '#contracts/base/time-axes';
import type { AnnotationDocument } from '#contracts/capture/annotation-document';
import { type CameraSegment, type CameraSettings, DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import type { CursorData } from '#contracts/capture/cursor-data';
import type { AudioSettings, VoiceoverSegment } from '#contracts/project/audio-settings';
import type { CanvasCrop } from '#contracts/project/canvas-crop';
import type { CursorSettings } from '#contracts/project/cursor-settings';
import { formatDefaultProjectName } from '#contracts/project/default-project-name';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { BlurOverlay, ImageOverlay, TextOverlay } from '#contracts/project/overlays';
import type { ProjectSettings } from '#contracts/project/project-settings';
import type { SubtitlePreset } from '#contracts/project/subtitles';
import type { TranscriptAnchor, TranscriptResult } from '#contracts/project/transcript';
import type { VideoSegment } from '#contracts/project/video-segment';
import type { ZoomPoint, ZoomPresetSettings } from '#contracts/project/zoom-point';
import { DEFAULT_CURSOR_SETTINGS } from '#render-model/cursor/cursor-settings';
import { getDefaultPreset } from '#render-model/text/subtitle-presets';
import {
  DEFAULT_AUDIO_SETTINGS,
  DEFAULT_PROJECT_SETTINGS,
  DEFAULT_RECORDING_PRESET,
  DEFAULT_ZOOM_PRESET_SETTINGS,
} from './project-defaults';

export type ById<Value> = Readonly<Record<string, Value>>;

/** The widest extent that a segment has had: what "Reset Trim" brings back. */
export interface SegmentTrimBaseline {
  startTime: VideoTime;
  endTime: VideoTime;
}

/** The pieces that hold a value for some clips, by their ids. */
export const SEGMENT_SETTINGS = [
  'videoAudioSegmentSettingsById',
  'segmentPaddingById',
] as const satisfies (keyof RecordingProjectState)[];

/** The pieces that mark some clips by listing their ids. */
export const SEGMENT_MARKS = [
  'removedVideoAudioSegmentIds',
  'deletedVideoAudioSegmentIds',
  'hiddenCursorSegmentIds',
] as const satisfies (keyof RecordingProjectState)[];

/** All that a project keeps for each clip beside it. */
export type SegmentEntries = Pick<
  RecordingProjectState,
  (typeof SEGMENT_SETTINGS)[number] | (typeof SEGMENT_MARKS)[number]
>;

/** What the deletion of a paragraph removed, as it was just before. */
export interface ParagraphRecoverySnapshot
  extends SegmentEntries,
    Pick<
      RecordingProjectState,
      'videoSegments' | 'cameraSegments' | 'cameraSettingsById' | 'hiddenCameraSegmentIds' | 'blurOverlays'
    > {
  timelineStart: VideoTime;
  timelineEnd: VideoTime;
  startBoundaryId?: string;
  endBoundaryId?: string;
  /** The index of the first removed segment. It tells on which side of the removed ones each title card was. */
  firstSegmentIndex?: number;
  fillerPlacements: readonly Pick<FillerBlock, 'id' | 'sequenceIndex' | 'sequenceOrder'>[];
}

/** A paragraph of the transcript that was cut out of the video, kept so that it can be brought back. */
export interface DeletedTranscriptMarker {
  id: string;
  paragraphId: string;
  orderIndex: number;
  wordIds: readonly string[];
  anchors: readonly TranscriptAnchor[];
  recoverySnapshot?: ParagraphRecoverySnapshot;
}

/**
 * The project that the editor holds. Nothing in it is ever changed in place: an edit makes a new record that shares
 * every piece that it left alone, so the history and the views compare pieces by identity.
 */
export interface RecordingProjectState {
  readonly projectName: string;
  readonly projectId: string;
  /** The bundle that it was opened from or last saved to. */
  readonly projectDir: string | null;
  /** The time in that bundle's file, as this editor has last read or written it. Another one is somebody else's save. */
  readonly savedAt: string | null;

  /** One file for each source, in the order of the segments' `sourceIndex`. */
  readonly videoSourcePaths: readonly string[];
  /** The address at which each source plays. */
  readonly videoSources: readonly string[];
  /** The first of them; null exactly while the editor is empty. */
  readonly videoSrc: string | null;
  readonly recordingResolution: RecordingResolution | null;
  readonly displayDimensions: Size | null;
  /** Seconds of all sources together. */
  readonly duration: number;
  readonly cursorData: CursorData | null;
  readonly annotationData: AnnotationDocument | null;
  readonly hasRecordedAudio: boolean;
  readonly cameraPathByUrl: ById<string>;
  readonly voiceoverPathByUrl: ById<string>;
  readonly audioWaveformPaths: readonly (string | null)[];
  readonly voiceoverWaveformPathBySource: ById<string>;
  readonly sourceDurations: readonly number[];
  readonly sourceDimensions: readonly (Size | null)[];
  /** The size of the video that the preview is showing. */
  readonly sourceVideoDimensions: Size | null;

  readonly settings: ProjectSettings;
  readonly cursorSettings: CursorSettings;
  /** What a new camera segment looks like. */
  readonly cameraPresetSettings: CameraSettings;
  /** What a new zoom takes. */
  readonly zoomPresetSettings: ZoomPresetSettings;
  readonly activePresetId: string | null;

  readonly videoSegments: readonly VideoSegment[];
  readonly segmentTrimBaselines: ById<SegmentTrimBaseline>;
  /** A segment without an entry has the project's padding. */
  readonly segmentPaddingById: ById<number>;
  readonly hiddenCursorSegmentIds: readonly string[];
  readonly fillerBlocks: readonly FillerBlock[];
  readonly zoomPoints: readonly ZoomPoint[];

  /** Crops the recorded video. */
  readonly cropRegion: CropRegion | null;
  /** Crops the finished composition. */
  readonly canvasCropRegion: CanvasCrop | null;

  readonly blurOverlays: readonly BlurOverlay[];
  readonly imageOverlays: readonly ImageOverlay[];
  readonly textOverlays: readonly TextOverlay[];

  readonly cameraSegments: readonly CameraSegment[];
  /** Has an entry for every camera segment. */
  readonly cameraSettingsById: ById<CameraSettings>;
  readonly hiddenCameraSegmentIds: readonly string[];

  readonly audioTrackEnabled: boolean;
  readonly audioTrackSettings: AudioSettings;
  /** A segment without an entry has the default settings. */
  readonly videoAudioSegmentSettingsById: ById<AudioSettings>;
  /** The muted audio items. */
  readonly removedVideoAudioSegmentIds: readonly string[];
  /** The segments whose sound is gone from the audio row. They are muted too. */
  readonly deletedVideoAudioSegmentIds: readonly string[];
  readonly voiceoverSegments: readonly VoiceoverSegment[];

  readonly transcriptData: TranscriptResult | null;
  /** Corrected text, by word id. */
  readonly transcriptWordEdits: ById<string>;
  readonly deletedTranscriptMarkers: readonly DeletedTranscriptMarker[];
  readonly showSubtitles: boolean;
  readonly activeSubtitlePreset: SubtitlePreset;
}

/** A change of the project. It gives the same record back when it changes nothing. */
export type Edit = (document: RecordingProjectState) => RecordingProjectState;

/** An empty project with a name and an id of its own. */
export const createRecordingProject = (): RecordingProjectState => ({
  projectName: formatDefaultProjectName('Recording'),
  projectId: crypto.randomUUID(),
  projectDir: null,
  savedAt: null,
  videoSourcePaths: [],
  videoSources: [],
  videoSrc: null,
  recordingResolution: null,
  displayDimensions: null,
  duration: 0,
  cursorData: null,
  annotationData: null,
  hasRecordedAudio: false,
  cameraPathByUrl: {},
  voiceoverPathByUrl: {},
  audioWaveformPaths: [],
  voiceoverWaveformPathBySource: {},
  sourceDurations: [],
  sourceDimensions: [],
  sourceVideoDimensions: null,
  settings: DEFAULT_PROJECT_SETTINGS,
  cursorSettings: DEFAULT_CURSOR_SETTINGS,
  cameraPresetSettings: DEFAULT_CAMERA_SETTINGS,
  zoomPresetSettings: DEFAULT_ZOOM_PRESET_SETTINGS,
  activePresetId: DEFAULT_RECORDING_PRESET.id,
  videoSegments: [],
  segmentTrimBaselines: {},
  segmentPaddingById: {},
  hiddenCursorSegmentIds: [],
  fillerBlocks: [],
  zoomPoints: [],
  cropRegion: null,
  canvasCropRegion: null,
  blurOverlays: [],
  imageOverlays: [],
  textOverlays: [],
  cameraSegments: [],
  cameraSettingsById: {},
  hiddenCameraSegmentIds: [],
  audioTrackEnabled: false,
  audioTrackSettings: DEFAULT_AUDIO_SETTINGS,
  videoAudioSegmentSettingsById: {},
  removedVideoAudioSegmentIds: [],
  deletedVideoAudioSegmentIds: [],
  voiceoverSegments: [],
  transcriptData: null,
  transcriptWordEdits: {},
  deletedTranscriptMarkers: [],
  showSubtitles: false,
  activeSubtitlePreset: getDefaultPreset(),
});
