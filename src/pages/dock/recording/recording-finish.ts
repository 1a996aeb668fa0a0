import { isDiskFull } from '#contracts/base/is-disk-full';
import { type NativeRecordingResult, NO_NATIVE_RECORDING, type RecordedStream } from '#contracts/capture/recording';
import type { RecordingHandoff } from '#contracts/editing/editor-launch';
import { getPageBridge } from '#page-services/page-bridge';
import type { RecordingBackend } from '../dock-state';
import type { Dock } from '../dock-store';
import { quietly } from '../quietly';
import { describeCursorTrack, endCursorTrack } from './cursor-track';
import { describeFailure } from './describe-failure';
import type { ScreenMediaRecorder } from './media/screen-media-recorder';
import { addPerformanceDetails, measureRecorderDuration } from './performance-run';

type Video = Pick<NativeRecordingResult, 'videoPath' | 'videoPaths'> & Pick<RecordedStream, 'startedAtEpochMs'>;

/** The steps that end a recording. Each keeps its result, so that another attempt continues at the failed step. */
export interface RecordingFinish {
  readonly backend: RecordingBackend;
  /** Reason, for the user, why the recording has ended by itself. Otherwise null. */
  readonly endReason: string | null;
  saveScreen(): Promise<Video>;
  /** Resolves with the camera's video, or with null if there is none or it can't be saved. */
  saveCamera(): Promise<RecordedStream | null>;
  /** Resolves with the path of the drawings, or with null if there are none. */
  saveAnnotations(): Promise<string | null>;
  saveCursor(): Promise<string>;
  /** Whether to open the recording without the cursor data, which can't be saved. */
  omitsCursor: boolean;
  /** Whether an editor may be using the recording's files, even if the request to open it has failed. */
  mayBeOpenInEditor: boolean;
  /** Deletes all saved files of the recording, if the user discards it after a failed stop. */
  discard(): Promise<void>;
  /** Further data for the editor, from the time when the recording ended. */
  readonly facts: Omit<RecordingHandoff, 'videoPath' | 'annotationPath'>;
}

function keepResultOnSuccess<Result>(step: () => Promise<Result>): () => Promise<Result> {
  let outcome: Promise<Result> | null = null;
  return () => {
    outcome ??= step().catch((error) => {
      outcome = null;
      throw error;
    });
    return outcome;
  };
}

/** Returns when the camera's video starts relative to the screen's, and how the pauses shift it. */
export function placeCamera(
  dock: Dock,
  screen: Video,
  camera: RecordedStream,
): Pick<RecordingHandoff, 'cameraStartOffsetSeconds' | 'cameraPauseShiftsSeconds'> {
  const { screenStartedAtEpochMs, hasFirstSample, cameraPauseShiftsSeconds } = dock.fields;
  const screenStart = screen.startedAtEpochMs ?? screenStartedAtEpochMs;
  if (camera.startedAtEpochMs === undefined || screenStart === null) return {};
  const offsetMs = camera.startedAtEpochMs - screenStart;
  addPerformanceDetails(dock, { cameraScreenOffsetMs: offsetMs, screenFirstSampleApplied: hasFirstSample });
  return { cameraStartOffsetSeconds: offsetMs / 1000, cameraPauseShiftsSeconds };
}

async function saveCamera(dock: Dock, camera: ScreenMediaRecorder): Promise<RecordedStream | null> {
  try {
    await measureRecorderDuration(dock, 'record-camera-stop', {}, () => camera.stop());
    const { file, pictureTimes } = camera;
    if (!file) return null;
    const details = { asset: 'camera', outputSizeBytes: file.sizeBytes };
    return await measureRecorderDuration(dock, 'record-save-video', details, () => file.finish({ pictureTimes }));
  } catch (error) {
    console.error('[recording] The recording stays without its camera:', error);
    return null;
  } finally {
    camera.stopTracks();
  }
}

/** Error if the recorder has left no video, so that another attempt to save it is pointless. */
export class LostRecordingError extends Error {}

const NO_VIDEO = 'The recorder has left no video.';

async function savePageRecording(dock: Dock, screen: ScreenMediaRecorder): Promise<Video> {
  await screen.stop();
  const { file, pictureTimes } = screen;
  if (!file) throw new LostRecordingError('Recordings are only kept in the application.');
  const details = { asset: 'main', outputSizeBytes: file.sizeBytes };
  try {
    return await measureRecorderDuration(dock, 'record-save-video', details, () => file.finish({ pictureTimes }));
  } catch (error) {
    throw new LostRecordingError(isDiskFull(error) ? describeFailure(error) : NO_VIDEO, { cause: error });
  }
}

async function stopNativeRecording(dock: Dock): Promise<NativeRecordingResult> {
  try {
    const result = await measureRecorderDuration(dock, 'record-sck-stop', {}, () => getPageBridge().sckStop());
    if (result.videoPath !== '') return result;
  } catch (error) {
    if (describeFailure(error) !== NO_NATIVE_RECORDING) throw error;
  }
  throw new LostRecordingError(NO_VIDEO);
}

/**
 * Stops all recorders and returns the steps to save their files. The screen recorder is first, so that the video
 * doesn't show the desktop changing.
 */
export function beginRecordingFinish(dock: Dock, endReason: string | null): RecordingFinish {
  const { fields, state } = dock;
  const { screenRecorder, cameraRecorder, captureRect, isRecordingAnnotations } = fields;
  const bridge = getPageBridge();
  // Removes the marker of a pause at the end of the recording.
  if (state.dockState === 'paused') fields.sliceMarkers.pop();
  const endTrack = keepResultOnSuccess(() => endCursorTrack(dock));

  const finish: RecordingFinish = {
    backend: fields.isNativeRecording ? 'native-sck' : 'media-recorder',
    endReason,
    saveScreen: keepResultOnSuccess(
      async (): Promise<Video> =>
        screenRecorder ? savePageRecording(dock, screenRecorder) : stopNativeRecording(dock),
    ),
    saveCamera: keepResultOnSuccess(async () => cameraRecorder && saveCamera(dock, cameraRecorder)),
    saveAnnotations: keepResultOnSuccess(async () =>
      isRecordingAnnotations ? bridge.stopAnnotationRecording() : null,
    ),
    saveCursor: keepResultOnSuccess(async () => {
      await endTrack();
      const { startedAtEpochMs } = screenRecorder ? await finish.saveScreen() : {};
      return bridge.saveCursorData(JSON.stringify(describeCursorTrack(dock, startedAtEpochMs)));
    }),
    omitsCursor: false,
    mayBeOpenInEditor: false,
    async discard() {
      if (finish.mayBeOpenInEditor) return;
      const files = await Promise.allSettled([
        finish.saveScreen().then(({ videoPath, videoPaths = [videoPath] }) => videoPaths),
        finish.saveCamera().then((camera) => camera?.filePath),
        finish.saveCursor(),
        finish.saveAnnotations(),
      ]);
      const filePaths = files.flatMap((file) => (file.status === 'fulfilled' && file.value) || []);
      await Promise.all(filePaths.map((filePath) => quietly(bridge.deleteFilePath(filePath))));
    },
    facts: {
      hasMicAudio: fields.hasMicAudio,
      recordingResolution: state.recordingResolution,
      displayDimensions: captureRect && {
        width: Math.round(captureRect.width),
        height: Math.round(captureRect.height),
      },
    },
  };

  const steps = [finish.saveScreen, finish.saveCursor, finish.saveCamera, finish.saveAnnotations];
  for (const step of steps) step().catch(() => {});
  for (const closing of [bridge.closeAreaOverlay(), bridge.closeWindowSelect(), bridge.closeDrawOverlay()]) {
    void quietly(closing);
  }
  void quietly(bridge.hideDesktopIcons(false));
  dock.update({ isDrawing: false, recordingBackend: 'idle' });
  return finish;
}
