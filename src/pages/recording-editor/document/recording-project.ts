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

/** Longest extent that a segment has had. "Reset Trim" restores it. */
export interface SegmentTrimBaseline {
  startTime: VideoTime;
  endTime: VideoTime;
}

/** Fields with a setting for some clips, by clip id. */
export const SEGMENT_SETTINGS = [
  'videoAudioSegmentSettingsById',
  'segmentPaddingById',
] as const satisfies (keyof RecordingProjectState)[];

/** Fields that list the ids of clips with a certain property. */
export const SEGMENT_MARKS = [
  'removedVideoAudioSegmentIds',
  'deletedVideoAudioSegmentIds',
  'hiddenCursorSegmentIds',
] as const satisfies (keyof RecordingProjectState)[];

/** All data that a project stores for single clips, apart from the clips themselves. */
export type SegmentEntries = Pick<
  RecordingProjectState,
  (typeof SEGMENT_SETTINGS)[number] | (typeof SEGMENT_MARKS)[number]
>;

/** State before a paragraph of the transcript was deleted, from which the paragraph can be restored. */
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
  /** Index of the first removed segment. Tells whether a title card was before or behind the removed ones. */
  firstSegmentIndex?: number;
  fillerPlacements: readonly Pick<FillerBlock, 'id' | 'sequenceIndex' | 'sequenceOrder'>[];
}

/** A paragraph of the transcript that was cut out of the video and can be restored. */
export interface DeletedTranscriptMarker {
  id: string;
  paragraphId: string;
  orderIndex: number;
  wordIds: readonly string[];
  anchors: readonly TranscriptAnchor[];
  recoverySnapshot?: ParagraphRecoverySnapshot;
}

/**
 * The project in the editor. It is immutable: an edit creates a new object that shares all unchanged parts. Undo
 * history and views can therefore compare parts by identity.
 */
export interface RecordingProjectState {
  readonly projectName: string;
  readonly projectId: string;
  /** Folder that the project was opened from or last saved to. */
  readonly projectDir: string | null;
  /**
   * Time in the project file when this editor last read or wrote it. A different time means that somebody else has
   * saved.
   */
  readonly savedAt: string | null;

  /** Path of each video file. A segment's `sourceIndex` is an index in this list. */
  readonly videoSourcePaths: readonly string[];
  /** URL of each video file, for playing it. */
  readonly videoSources: readonly string[];
  /** First item of `videoSources`, or null if the editor is empty. */
  readonly videoSrc: string | null;
  readonly recordingResolution: RecordingResolution | null;
  readonly displayDimensions: Size | null;
  /** Duration of all video files together, in seconds. */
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
  /** Size of the video that the preview shows. */
  readonly sourceVideoDimensions: Size | null;

  readonly settings: ProjectSettings;
  readonly cursorSettings: CursorSettings;
  /** Settings of new camera segments. */
  readonly cameraPresetSettings: CameraSettings;
  /** Settings of new zooms. */
  readonly zoomPresetSettings: ZoomPresetSettings;
  readonly activePresetId: string | null;

  readonly videoSegments: readonly VideoSegment[];
  readonly segmentTrimBaselines: ById<SegmentTrimBaseline>;
  /** Segments without an entry have the project's padding. */
  readonly segmentPaddingById: ById<number>;
  readonly hiddenCursorSegmentIds: readonly string[];
  readonly fillerBlocks: readonly FillerBlock[];
  readonly zoomPoints: readonly ZoomPoint[];

  /** Crop of the recorded video. */
  readonly cropRegion: CropRegion | null;
  /** Crop of the finished composition. */
  readonly canvasCropRegion: CanvasCrop | null;

  readonly blurOverlays: readonly BlurOverlay[];
  readonly imageOverlays: readonly ImageOverlay[];
  readonly textOverlays: readonly TextOverlay[];

  readonly cameraSegments: readonly CameraSegment[];
  /** Contains an entry for every camera segment. */
  readonly cameraSettingsById: ById<CameraSettings>;
  readonly hiddenCameraSegmentIds: readonly string[];

  readonly audioTrackEnabled: boolean;
  readonly audioTrackSettings: AudioSettings;
  /** Segments without an entry have the default settings. */
  readonly videoAudioSegmentSettingsById: ById<AudioSettings>;
  /** Ids of muted segments and voiceovers. */
  readonly removedVideoAudioSegmentIds: readonly string[];
  /** Ids of the segments whose sound was removed from the audio row. They are also muted. */
  readonly deletedVideoAudioSegmentIds: readonly string[];
  readonly voiceoverSegments: readonly VoiceoverSegment[];

  readonly transcriptData: TranscriptResult | null;
  /** Corrected words, by id. */
  readonly transcriptWordEdits: ById<string>;
  readonly deletedTranscriptMarkers: readonly DeletedTranscriptMarker[];
  readonly showSubtitles: boolean;
  readonly activeSubtitlePreset: SubtitlePreset;
}

/** Function that changes a project. Returns the same object if nothing changes. */
export type Edit = (document: RecordingProjectState) => RecordingProjectState;

/** Creates an empty project with a new name and id. */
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
