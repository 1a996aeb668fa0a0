import { getPageBridge } from '#page-services/page-bridge';
import type { RecordingBackend } from '../dock-state';
import type { Dock } from '../dock-store';
import { quietly } from '../quietly';
import type { RecordingPreflight, RecordingStartRequest } from '../recording-start';
import { startElapsedTimer } from './elapsed-timer';
import { releaseWarmCamera } from './media/camera';
import { armCameraRecorder, prepareCamera } from './media/camera-recorder';
import { addPerformanceDetails } from './performance-run';
import { takeRecordingPreflight } from './preflight';
import { discardRecorders } from './recording-session';
import { startNativeRecording } from './start-native-recording';
import { startPageRecording } from './start-page-recording';

/** Updates the dock when the recorder is running, and starts its timer. */
function markRecordingStarted(dock: Dock, startedAtEpochMs: number): void {
  dock.update({ pendingRecordingBar: false, dockState: 'recording' });
  startElapsedTimer(dock, startedAtEpochMs);
}

async function startScreenRecorder(
  dock: Dock,
  request: RecordingStartRequest,
  onStarted: (startedAtEpochMs: number) => void,
  preflight: RecordingPreflight | null,
): Promise<RecordingBackend> {
  // Tries the system's recorder for a microphone even after a failure, because the page can't record sound.
  const hasMicrophone = request.micId !== null;
  if (hasMicrophone || dock.state.nativeRecorderEnabled) {
    try {
      await startNativeRecording(dock, request, onStarted, preflight);
      return 'native-sck';
    } catch (error) {
      if (hasMicrophone) throw error;
      console.warn('Native SCK start failed, disabling it for this dock session:', error);
      dock.update({ nativeRecorderEnabled: false });
      addPerformanceDetails(dock, { nativeFallbackUsed: true });
      dock.fields.cursorPositions = [];
    }
  }
  await startPageRecording(dock, request, onStarted);
  return 'media-recorder';
}

/** Starts to save the user's drawings separately, because the video of a window doesn't include them. */
async function startAnnotations({ fields }: Dock, windowId: number | undefined): Promise<void> {
  const bridge = getPageBridge();
  fields.isRecordingAnnotations = false;
  if (windowId === undefined) {
    await quietly(bridge.terminateAnnotationRecording());
    return;
  }
  try {
    await bridge.startAnnotationRecording({ windowId });
    fields.isRecordingAnnotations = true;
  } catch (error) {
    console.warn('[recording] What is drawn on the window will not be kept:', error);
  }
}

/** Starts all recorders and resolves with the kind of screen recorder. Rejects with an error message for the user. */
export async function startScreenRecording(dock: Dock, request: RecordingStartRequest): Promise<RecordingBackend> {
  const { fields } = dock;
  const bridge = getPageBridge();
  const { cameraId, windowId } = request;
  fields.cameraArming = cameraId !== null;
  let cameraStream: MediaStream | null = null;
  let hasStarted = false;
  // Starts the camera's recorder at the same time as the screen's.
  const handleStarted = (startedAtEpochMs: number) => {
    if (hasStarted) return;
    hasStarted = true;
    if (cameraStream && !dock.state.stopping) armCameraRecorder(dock, cameraStream);
    else fields.cameraArming = false;
    markRecordingStarted(dock, startedAtEpochMs);
  };

  try {
    const preflight = await takeRecordingPreflight(dock, request);
    if (!(preflight?.screenAccess ?? (await bridge.ensureScreenRecordingAccess()))) {
      throw new Error('Screen Recording permission is required. Enable Lumarek in System Settings and try again.');
    }
    fields.cursorPositions = [];
    cameraStream = cameraId === null ? null : await prepareCamera(dock, cameraId);
    const backend = await startScreenRecorder(dock, request, handleStarted, preflight);
    await startAnnotations(dock, windowId);
    // Prepares the overlay for drawing without waiting for it. Waiting would delay the end of the start, and a stop
    // with it.
    void quietly(bridge.prepareDrawOverlay());
    return backend;
  } catch (error) {
    fields.cameraArming = false;
    await discardRecorders(dock);
    if (cameraStream && fields.warmCamera?.stream === cameraStream) releaseWarmCamera(dock);
    throw error;
  }
}
