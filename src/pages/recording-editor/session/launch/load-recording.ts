/*
 * Turns the video files of a recording into a complete project state. `createVideoProject` probes
 * the files, lays out their segments and combines an empty project with the look of the previous
 * one. `loadRecording` passes it the files that `readRecordingFiles` has collected, then adds the
 * camera, annotations, audio flags and frame style. The result goes back to the caller, which
 * replaces the document with it.
 */
import { DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import type { CursorData } from '#contracts/capture/cursor-data';
import type { RecordingLaunchData } from '#contracts/editing/editor-launch';
import { isReadable } from '#page-services/media/is-readable';
import { toLocalFileUrl } from '#page-services/media/local-asset-url';
import { pickPieces } from '../../document/document-pieces';
import { HIDDEN_CURSOR } from '../../document/look-edits';
import { createRecordingProject, type RecordingProjectState } from '../../document/recording-project';
import { probeMedia } from '../media/media-probes';
import { isCursorData } from '../media/side-files';
import { isAnnotationDocument } from '../project/project-schema';
import { VideoFormatError } from '../session-errors';
import { layOutCamera, layOutVideo } from './lay-out-recording';
import type { RecordingFiles } from './recording-files';

const KEPT_FOR_NEW_VIDEO = [
  'settings',
  'cursorSettings',
  'cameraPresetSettings',
  'zoomPresetSettings',
  'activePresetId',
  'activeSubtitlePreset',
] as const;

interface VideoFiles {
  urls: string[];
  /** Paths of the video files, or an empty text for a video that isn't on the disk yet. */
  paths: string[];
  cursorData?: CursorData | null;
}

/**
 * Creates a project from the given videos, with the look of the previous project. Throws if none of the videos can be
 * played.
 */
export async function createVideoProject(
  before: RecordingProjectState,
  { urls, paths, cursorData = null }: VideoFiles,
): Promise<RecordingProjectState> {
  const facts = await Promise.all(urls.map(probeMedia));
  // A file without dimensions counts as zero seconds long, so it gets no segment but keeps its
  // index. Durations of 5, 0 and 7 give segments from 0 to 5 and 5 to 12, with `sourceIndex` 0 and
  // 2.
  const durations = facts.map(({ duration, dimensions }) => (dimensions ? duration : 0));
  const videoSegments = layOutVideo(durations, cursorData?.sliceMarkers ?? []);
  const lastSegment = videoSegments.at(-1);
  if (!lastSegment) {
    // The format is blamed only if every file can be read. A single unreadable file makes this a
    // plain error.
    const areThere = await Promise.all(
      urls.map((url, index) => isReadable(paths[index] ? toLocalFileUrl(paths[index]) : url)),
    );
    const message = 'None of the video files can be played.';
    throw areThere.every(Boolean) ? new VideoFormatError(message) : new Error(message);
  }
  // Starts of all segments but the first, in milliseconds. Segments that start at 0 and 5 seconds
  // give [5000].
  const discontinuityTimestamps = videoSegments.slice(1).map(({ startTime }) => startTime * 1000);
  return {
    ...createRecordingProject(),
    ...pickPieces(before, KEPT_FOR_NEW_VIDEO),
    videoSourcePaths: paths,
    videoSources: urls,
    videoSrc: urls[0]!,
    duration: lastSegment.endTime,
    videoSegments,
    cursorData:
      cursorData && discontinuityTimestamps.length > 0 ? { ...cursorData, discontinuityTimestamps } : cursorData,
  };
}

/** Creates the project of a new recording from its files. */
export async function loadRecording(
  before: RecordingProjectState,
  launch: RecordingLaunchData,
  { paths, urls, cursorData, annotationData, camera }: RecordingFiles,
): Promise<RecordingProjectState> {
  // Side files are parsed JSON of unknown shape. Without valid cursor data there are no pause
  // marks, so a single video isn't split.
  const project = await createVideoProject(before, {
    urls,
    paths,
    cursorData: isCursorData(cursorData) ? cursorData : null,
  });
  // Camera segments are derived from the video segments, so the project has to be laid out first.
  const cameraSegments = camera ? layOutCamera(project.videoSegments, camera.url, launch, camera.duration) : [];
  const { settings, cursorSettings } = project;
  // Later entries win over the project's own. A frame style overrides just the video settings it
  // contains and clears the preset. `openNewRecording` skips the startup preset in that case.
  return {
    ...project,
    recordingResolution: launch.recordingResolution ?? null,
    displayDimensions: launch.displayDimensions ?? null,
    ...(project.cursorData?.isInVideo && { cursorSettings: { ...cursorSettings, ...HIDDEN_CURSOR } }),
    annotationData: isAnnotationDocument(annotationData) ? annotationData : null,
    hasRecordedAudio: launch.hasMicAudio,
    audioTrackEnabled: launch.hasMicAudio,
    cameraSegments,
    cameraSettingsById: Object.fromEntries(cameraSegments.map(({ id }) => [id, DEFAULT_CAMERA_SETTINGS])),
    cameraPathByUrl: camera ? { [camera.url]: camera.filePath } : {},
    ...(launch.initialFrameStyle && {
      activePresetId: null,
      settings: { ...settings, video: { ...settings.video, ...launch.initialFrameStyle } },
    }),
  };
}
