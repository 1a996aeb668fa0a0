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

/** The recorder runs: its time counts from here. */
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
  // The page can't record sound, so a microphone has the system's recorder tried again even after a failure.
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

/** Strokes belong to the picture of a window, so only recordings of one keep them apart from it. */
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

/** Starts a recording. An error's message is for the person. */
export async function startScreenRecording(dock: Dock, request: RecordingStartRequest): Promise<RecordingBackend> {
  const { fields } = dock;
  const bridge = getPageBridge();
  const { cameraId, windowId } = request;
  fields.cameraArming = cameraId !== null;
  let cameraStream: MediaStream | null = null;
  let hasStarted = false;
  // The camera's video begins when the screen's does.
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
    // Not awaited: a stop that comes now has to wait for the start, which shouldn't take longer because of a window.
    void quietly(bridge.prepareDrawOverlay());
    return backend;
  } catch (error) {
    fields.cameraArming = false;
    await discardRecorders(dock);
    if (cameraStream && fields.warmCamera?.stream === cameraStream) releaseWarmCamera(dock);
    throw error;
  }
}
