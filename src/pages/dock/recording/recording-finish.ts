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

/**
 * The end of one recording, in steps that keep their results: a stop that is tried again goes on at the step that has
 * failed.
 */
export interface RecordingFinish {
  readonly backend: RecordingBackend;
  /** Why the recording has ended by itself, for the person. Null if the person has stopped it. */
  readonly endedBecause: string | null;
  saveScreen(): Promise<Video>;
  /** Null without a camera, and when nothing of it could be saved. */
  saveCamera(): Promise<RecordedStream | null>;
  /** Null when nothing was drawn on a window. */
  saveAnnotations(): Promise<string | null>;
  saveCursor(): Promise<string>;
  /** The person wants the recording without the cursor's track, which can't be saved. */
  leavesOutCursor: boolean;
  /** An editor was asked to open it, and may have it although the request has failed. */
  isHandedOver: boolean;
  /** Deletes what the steps have saved, for a person who gives the recording up after all. */
  discard(): Promise<void>;
  /** What else the editor must know, as it was when the recording ended. */
  readonly facts: Omit<RecordingHandoff, 'videoPath' | 'annotationPath'>;
}

function untilDone<Result>(step: () => Promise<Result>): () => Promise<Result> {
  let outcome: Promise<Result> | null = null;
  return () => {
    outcome ??= step().catch((error) => {
      outcome = null;
      throw error;
    });
    return outcome;
  };
}

/** Where the camera's video belongs in the screen's. */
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

/** Nothing of the screen was recorded, so that trying again can't help. */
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

/** Ends everything that records, the screen first: nothing of what the desktop looks like afterwards belongs in it. */
export function beginRecordingFinish(dock: Dock, endedBecause: string | null): RecordingFinish {
  const { fields, state } = dock;
  const { screenRecorder, cameraRecorder, captureRect, isRecordingAnnotations } = fields;
  const bridge = getPageBridge();
  // Nothing follows the pause in which the recording ends.
  if (state.dockState === 'paused') fields.sliceMarkers.pop();
  const endTrack = untilDone(() => endCursorTrack(dock));

  const finish: RecordingFinish = {
    backend: fields.isNativeRecording ? 'native-sck' : 'media-recorder',
    endedBecause,
    saveScreen: untilDone(
      async (): Promise<Video> =>
        screenRecorder ? savePageRecording(dock, screenRecorder) : stopNativeRecording(dock),
    ),
    saveCamera: untilDone(async () => cameraRecorder && saveCamera(dock, cameraRecorder)),
    saveAnnotations: untilDone(async () => (isRecordingAnnotations ? bridge.stopAnnotationRecording() : null)),
    saveCursor: untilDone(async () => {
      await endTrack();
      const { startedAtEpochMs } = screenRecorder ? await finish.saveScreen() : {};
      return bridge.saveCursorData(JSON.stringify(describeCursorTrack(dock, startedAtEpochMs)));
    }),
    leavesOutCursor: false,
    isHandedOver: false,
    async discard() {
      if (finish.isHandedOver) return;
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
