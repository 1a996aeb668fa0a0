import type { Dock } from '../dock-store';
import { quietly } from '../quietly';

/** Whether a recording is running, or has ended but isn't saved completely. */
export const isRecording = ({ fields }: Dock): boolean =>
  fields.isNativeRecording ||
  fields.screenRecorder !== null ||
  fields.cameraRecorder !== null ||
  fields.finish !== null;

/** Closes the streams of the screen and the camera. */
export function releaseRecorders({ fields }: Dock): void {
  fields.screenRecorder?.stopTracks();
  fields.cameraRecorder?.stopTracks();
  fields.cleanUpCrop?.();
  fields.screenRecorder = null;
  fields.cameraRecorder = null;
  fields.cleanUpCrop = null;
}

/** Stops the page's recorders and deletes their files. */
export async function discardRecorders(dock: Dock): Promise<void> {
  const { screenRecorder, cameraRecorder } = dock.fields;
  releaseRecorders(dock);
  await Promise.all([quietly(screenRecorder?.discard()), quietly(cameraRecorder?.discard())]);
}

/** Resets the data of the last recording. */
export function resetRecordingBuffers(dock: Dock): void {
  const { fields } = dock;
  fields.cursorPositions = [];
  fields.sliceMarkers = [];
  fields.isTrackResumed = false;
  fields.captureRect = null;
  fields.screenStartedAtEpochMs = null;
  fields.hasFirstSample = false;
  fields.screenPausedMs = 0;
  fields.cameraPauseShiftsSeconds = [];
  fields.isRecordingAnnotations = false;
  fields.nativePaused = false;
  fields.hasMicAudio = false;
  fields.cameraArming = false;
  fields.finish = null;
  dock.update({ recordingBackend: 'idle' });
}

export function clearPendingRecorderAction(dock: Dock): void {
  dock.fields.pendingNativeAction = null;
  dock.update({ nativePauseResumePending: false });
}
