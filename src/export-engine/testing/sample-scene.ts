import type { ExportScene } from '#contracts/export/export-scene';
import type { FrameSettings, ProjectSettings } from '#contracts/project/project-settings';
import { DEFAULT_CURSOR_SETTINGS } from '#render-model/cursor/cursor-settings';

/** Settings for a video that fills its canvas, unless `video` changes that. */
export const createSampleSettings = (video: Partial<FrameSettings> = {}): ProjectSettings => ({
  background: {
    type: 'solid',
    color: '#FF00FF',
    secondaryColor: '#000000',
    gradientAngle: 0,
    pattern: 'none',
    patternOpacity: 0,
  },
  video: {
    aspectRatio: '16:9',
    customCanvasWidth: 1280,
    customCanvasHeight: 720,
    padding: 0,
    borderRadius: 0,
    videoScale: 100,
    horizontalAlignment: 'center',
    verticalAlignment: 'middle',
    stroke: { enabled: false, width: 2, color: '#000000' },
    shadow: { enabled: false },
    exportFps: 30,
    ...video,
  },
});

/** A scene that exports the first second of a video with sound as a 720p MP4. */
export const createSampleScene = (videoSources: string[], changes: Partial<ExportScene> = {}): ExportScene => ({
  architectureVersion: 'desktop-runner-v1',
  projectName: 'Sample',
  videoSrc: videoSources[0] ?? '',
  videoSources,
  videoSourcePaths: [],
  sourceVideoDimensions: null,
  canvasReferenceDimensions: null,
  settings: createSampleSettings(),
  videoSegments: [{ id: 'whole', startTime: 0, endTime: 1 }],
  zoomPoints: [],
  cropRegion: null,
  canvasCropRegion: null,
  segmentPaddingById: {},
  cursorData: null,
  cursorSettings: DEFAULT_CURSOR_SETTINGS,
  hiddenCursorSegmentIds: [],
  annotationData: null,
  includeAudioTrack: true,
  audioTrackMode: 'video',
  audioTrackSettings: { volume: 100, fadeOutEnabled: false, endVolume: 0, fadeDuration: 3 },
  videoAudioSegmentSettingsById: {},
  mutedVideoAudioSegmentIds: [],
  voiceoverSegments: [],
  cameraSegments: [],
  cameraSettingsById: {},
  hiddenCameraSegmentIds: [],
  fillerBlocks: [],
  blurOverlays: [],
  imageOverlays: [],
  textOverlays: [],
  subtitleCaptions: [],
  exportSettings: { format: 'mp4', frameRate: 30, resolution: '720p', compression: 'minimal' },
  exportPerformanceMode: 'auto',
  exportWorkerJobMode: 'auto',
  exportDecoderMode: 'auto',
  ...changes,
});
