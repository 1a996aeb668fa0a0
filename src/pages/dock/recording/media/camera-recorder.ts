/*
 * Records the camera next to the main recording and turns camera failures into a notice, so that
 * they don't end the recording. A stream is first opened and settled, then handed to a recorder,
 * which is watched until it ends. `cameraArming` covers the time between: while it is set,
 * `releaseWarmCamera` leaves the camera open.
 */
import { describeCameraError } from '#page-services/media/describe-camera-error';
import { stopTracks } from '#page-services/media/stop-tracks';
import type { Dock } from '../../dock-store';
import { recordRecorderDuration } from '../performance-run';
import { forgetWarmCamera, hasLiveVideo, settleCamera, warmCamera } from './camera';
import { ScreenMediaRecorder } from './screen-media-recorder';

const CAMERA_FRAME_RATE = 30;

/** Informs the user that the recording continues without the camera. */
function reportLostCamera(dock: Dock, message: string): void {
  dock.update({ recordingNotice: { title: 'Recording without the camera', message } });
}

/** Opens the camera for a recording. Returns null if this fails. */
export async function prepareCamera(dock: Dock, cameraId: string): Promise<MediaStream | null> {
  try {
    const stream = await warmCamera(dock, cameraId);
    if (stream) {
      await settleCamera(dock, stream);
      return stream;
    }
  } catch (error) {
    console.warn('Failed to warm camera before recording, continuing without camera:', error);
    reportLostCamera(dock, describeCameraError(error));
  }
  // Reached without a notice if the camera was no longer wanted, and with one after an error. On
  // success the flag is left alone, since `armCameraRecorder` clears it.
  dock.fields.cameraArming = false;
  return null;
}

/** Informs the user if the camera's recorder ends before the recording. */
async function watchCameraRecorder(dock: Dock, recorder: ScreenMediaRecorder): Promise<void> {
  await recorder.ended;
  // A recorder that was replaced, or that ends because the recording is stopping, has ended as
  // expected and needs no notice.
  if (dock.fields.cameraRecorder !== recorder || dock.state.stopping) return;
  reportLostCamera(dock, `${recorder.problem} What the camera has recorded until now is kept.`);
}

/** Starts to record the camera. Without video from the camera, the recording continues alone. */
export function armCameraRecorder(dock: Dock, stream: MediaStream): void {
  const { fields } = dock;
  const startMs = performance.now();
  let success = false;
  try {
    // Throws into the `catch` below, so a dead stream is handled just like a recorder that fails
    // to start.
    if (!hasLiveVideo(stream)) throw new Error('Selected camera is not delivering video.');
    const recorder = new ScreenMediaRecorder(stream, { kind: 'camera', frameRate: CAMERA_FRAME_RATE });
    recorder.start();
    fields.cameraRecorder = recorder;
    // The recorder uses the stream from here on. Dropping the reference keeps a later
    // `releaseWarmCamera` from stopping its tracks in the middle of the recording.
    if (fields.warmCamera?.stream === stream) forgetWarmCamera(dock);
    void watchCameraRecorder(dock, recorder);
    success = true;
  } catch (error) {
    console.warn('Failed to arm camera recorder, continuing without camera:', error);
    stopTracks(stream);
    reportLostCamera(dock, 'The camera delivers no picture.');
  }
  fields.cameraArming = false;
  recordRecorderDuration(dock, 'record-camera-start', startMs, { hasCamera: true, success });
}
