import type { AppPreferences, RecordingResolution } from '../application/preferences';
import type { CropRegion, Size } from '../base/geometry';
import type { AnnotationDocument } from '../capture/annotation-document';
import type { CameraSegment, CameraSettings } from '../capture/camera-bubble';
import type { CursorData } from '../capture/cursor-data';
import type { AudioSettings, VoiceoverSegment } from '../project/audio-settings';
import type { CursorSettings } from '../project/cursor-settings';
import type { FillerBlock } from '../project/filler-block';
import type { BlurOverlay, ImageOverlay, TextOverlay } from '../project/overlays';
import type { ProjectSettings } from '../project/project-settings';
import type { SubtitleCaption, SubtitlePreset } from '../project/subtitles';
import type { VideoSegment } from '../project/video-segment';
import type { ZoomPoint } from '../project/zoom-point';

/** Compression levels, from the best quality to the smallest file. */
export type ExportCompression = 'minimal' | 'socials' | 'web' | 'share';

export interface ExportSettings {
  format: 'mp4' | 'gif';
  /** Frames per second. */
  frameRate: number;
  resolution: RecordingResolution;
  compression: ExportCompression;
}

/** The engine that a scene was prepared for. */
export type ExportArchitecture = 'desktop-runner-v1' | 'native-helper-v1';

/** Everything that an export draws and plays. Media are given as absolute paths or as URLs that the page can open. */
export interface ExportScene {
  architectureVersion: ExportArchitecture;
  projectName: string;
  videoSrc: string;
  videoSources: string[];
  videoSourcePaths: string[];
  sourceVideoDimensions: Size | null;
  canvasReferenceDimensions: Size | null;
  /** Size of each video source; null if it isn't known yet. */
  sourceDimensions?: (Size | null)[];
  settings: ProjectSettings;
  videoSegments: VideoSegment[];
  zoomPoints: ZoomPoint[];
  cropRegion: CropRegion | null;
  canvasCropRegion: CropRegion | null;
  segmentPaddingById: Record<string, number>;
  cursorData: CursorData | null;
  cursorSettings: CursorSettings;
  hiddenCursorSegmentIds: string[];
  annotationData: AnnotationDocument | null;
  includeAudioTrack: boolean;
  audioTrackMode: 'video' | 'voiceover';
  audioTrackSettings: AudioSettings;
  videoAudioSegmentSettingsById: Record<string, AudioSettings>;
  mutedVideoAudioSegmentIds: string[];
  voiceoverSegments: VoiceoverSegment[];
  cameraSegments: CameraSegment[];
  cameraSettingsById: Record<string, CameraSettings>;
  hiddenCameraSegmentIds: string[];
  fillerBlocks: FillerBlock[];
  blurOverlays: BlurOverlay[];
  imageOverlays: ImageOverlay[];
  textOverlays: TextOverlay[];
  subtitleCaptions: SubtitleCaption[];
  subtitlePreset?: SubtitlePreset;
  exportSettings: ExportSettings;
  exportPerformanceMode: AppPreferences['exportPerformanceMode'];
  exportWorkerJobMode: AppPreferences['exportWorkerJobMode'];
  exportDecoderMode: AppPreferences['exportDecoderMode'];
  /** The wallpaper with its effects already applied. */
  backgroundRasterUrl?: string;
}
