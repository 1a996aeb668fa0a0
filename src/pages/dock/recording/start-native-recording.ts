/*
 * Checks the microphone, describes the recording and starts the system's recorder through the
 * bridge. Answers that the preflight already has are used first, and the bridge is asked for the
 * rest. A failure undoes what was started and is thrown again, so that startScreenRecorder can
 * turn to the page's recorder if no microphone is wanted.
 */
import type { NativeRecordingConfig } from '#contracts/capture/recording';
import { getPageBridge } from '#page-services/page-bridge';
import type { Dock } from '../dock-store';
import { quietly } from '../quietly';
import type { RecordingPreflight, RecordingStartRequest } from '../recording-start';
import { measureRecorderDuration } from './performance-run';
import { startCompanions, stopCompanions } from './recording-companions';

const MICROPHONE_NEEDS_NATIVE_RECORDER =
  'Microphone recording requires native ScreenCaptureKit support on macOS 15 or newer.';

async function checkMicrophone(micId: string, preflight: RecordingPreflight | null): Promise<void> {
  const bridge = getPageBridge();
  const { sckMicrophoneAvailable } = preflight?.capabilities ?? (await bridge.getNativeCaptureCapabilities());
  if (!sckMicrophoneAvailable) throw new Error(MICROPHONE_NEEDS_NATIVE_RECORDER);
  const microphones = preflight?.nativeMics ?? (await bridge.getNativeMicrophoneDevices());
  if (!microphones.some(({ id }) => id === micId)) throw new Error('The selected microphone is no longer available.');
  // A preflight answer of false counts as an answer and fails here. Only a missing one leads to
  // the request for access.
  if (!(preflight?.micAccess ?? (await bridge.ensureMicrophoneAccess()))) {
    throw new Error('Microphone access is required to record audio in the dock.');
  }
}

async function describeRecording(
  { state }: Dock,
  { windowId, displayId, cropRect, micId, fps }: RecordingStartRequest,
  preflight: RecordingPreflight | null,
): Promise<NativeRecordingConfig> {
  const common = {
    fps,
    resolution: state.recordingResolution,
    ...(micId !== null && { microphoneDeviceId: micId }),
  };
  // A window is recorded whole, so cropRect and displayId have no effect once windowId is given.
  if (windowId !== undefined) return { type: 'window', windowId, ...common };
  return {
    type: 'display',
    displayId: displayId ?? preflight?.displayId ?? (await getPageBridge().getDisplayId()),
    ...(cropRect && { cropRect }),
    ...common,
  };
}

/** Starts the system's recorder, which runs in the main process. */
export function startNativeRecording(
  dock: Dock,
  request: RecordingStartRequest,
  onStarted: (startedAtEpochMs: number) => void,
  preflight: RecordingPreflight | null,
): Promise<void> {
  const { fields } = dock;
  const { micId, cursorRect } = request;
  return measureRecorderDuration(dock, 'record-native-sck-start', { backend: 'native-sck' }, async () => {
    try {
      if (micId !== null) await checkMicrophone(micId, preflight);
      fields.captureRect = cursorRect;
      // Must be reset before sckStart, because the first frame's event can arrive during that
      // await. A later reset would let the less precise time below replace the event's.
      fields.hasFirstSample = false;
      fields.recorderProblem = null;
      await getPageBridge().sckStart(await describeRecording(dock, request, preflight));
      // Set once the recorder runs, so that the catch block knows whether there is one to
      // terminate.
      fields.isNativeRecording = true;
      fields.hasMicAudio = micId !== null;
      const startedAtEpochMs = Date.now();
      // Uses the recorder's start time only if the event for the first frame hasn't arrived yet. The event's time is
      // more precise.
      if (!fields.hasFirstSample) fields.screenStartedAtEpochMs = startedAtEpochMs;
      // Comes before the companions, so that the timer and the camera don't wait for them.
      onStarted(startedAtEpochMs);
      await startCompanions(request);
    } catch (error) {
      await stopCompanions(request);
      // Applies when the companions fail after the recorder has started.
      if (fields.isNativeRecording) await quietly(getPageBridge().sckTerminate());
      fields.isNativeRecording = false;
      fields.captureRect = null;
      throw error;
    }
  });
}
