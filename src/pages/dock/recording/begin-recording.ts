import { getPageBridge, hasPageBridge, offeredBridge } from '#page-services/page-bridge';
import { isMicrophoneAwaited } from '../dock-devices';
import { modalsClosed } from '../dock-modals';
import type { RecordingBackend } from '../dock-state';
import type { Dock } from '../dock-store';
import { resetDockViewState } from '../dock-views';
import { quietly } from '../quietly';
import type { RecordingInputs, RecordingStartRequest } from '../recording-start';
import { resetElapsedTimer, startElapsedTimer } from './elapsed-timer';
import {
  addPerformanceDetails,
  beginPerformanceRun,
  describeInputs,
  measureRecorderDuration,
  recordRecorderDuration,
} from './performance-run';
import { startRecordingPreflight } from './preflight';
import { clearPendingRecorderAction, isRecording, resetRecordingBuffers } from './recording-session';
import { startScreenRecording } from './start-screen-recording';

const MICROPHONE_NOTICE = {
  title: 'Recording without a microphone',
  message: 'The system hasn’t listed the microphones yet. To be heard, start again in a moment.',
};

/** Maximum wait for the Finder to hide its icons before a recording starts. */
const ICONS_LIMIT_MS = 3000;

/** Cancels everything before a recording: the picker, the countdown and the start. */
function resetStart(dock: Dock): void {
  const { fields } = dock;
  fields.countdownGeneration.cancel();
  fields.pendingCountdownRequest = null;
  fields.preflight = null;
  fields.cameraArming = false;
  clearPendingRecorderAction(dock);
  dock.update({
    sourcePickerOpen: false,
    countdownActive: false,
    countdown: null,
    pendingRecordingBar: false,
    dockState: 'idle',
  });
}

/** Returns to the controls after a recording was cancelled. */
export async function restoreDockFromHiddenState(dock: Dock): Promise<void> {
  resetStart(dock);
  dock.update({ view: 'controls' });
  const bridge = getPageBridge();
  // Shows the desktop icons, which may still be hidden from a recording that was restarted.
  void quietly(bridge.hideDesktopIcons(false));
  await quietly(bridge.showDock());
}

export function handleRecordingStartFailure(dock: Dock, label: string, error: unknown): void {
  console.error(label, error);
  const message = (error instanceof Error && error.message) || label;
  resetStart(dock);
  dock.fields.isNativeRecording = false;
  resetElapsedTimer(dock);
  resetRecordingBuffers(dock);
  const failure = { title: "Couldn't start recording", message };
  resetDockViewState(dock, 'dock', { failure, recordingNotice: null });
  if (!hasPageBridge()) return;
  const bridge = getPageBridge();
  void quietly(bridge.hideDesktopIcons(false));
  void quietly(bridge.terminateAnnotationRecording());
}

/** Returns the current devices and frame rate, which may still change during the countdown. */
export const chosenInputs = ({ state }: Dock): RecordingInputs => ({
  micId: state.selectedMicId,
  cameraId: state.selectedCameraId,
  fps: state.fps,
});

/**
 * Hides or shows the desktop icons, depending on the user's setting for recordings. Resolves when the Finder has done so,
 * or after a time limit.
 */
async function applyIconChoice({ state }: Dock, { windowId }: RecordingStartRequest): Promise<void> {
  // Leaves the desktop icons alone when a window is recorded. The video doesn't show them, and hiding them would close
  // the Finder's windows.
  if (windowId !== undefined) return;
  const iconsChanged = quietly(getPageBridge().hideDesktopIcons(!state.showDesktopIcons));
  await Promise.race([iconsChanged, new Promise((resolve) => setTimeout(resolve, ICONS_LIMIT_MS))]);
}

/** Shows the dock if an editor has hidden it during the start. Otherwise nothing could stop the recording. */
function keepBarOnScreen({ state }: Dock): void {
  if (!state.dockOnScreen) void quietly(offeredBridge().showDock?.());
}

function showPendingRecordingBar(dock: Dock): void {
  // Closes the settings, which may cover the "Stop" button.
  dock.update({ ...modalsClosed, pendingRecordingBar: true, view: 'recording' });
  keepBarOnScreen(dock);
}

/** Updates the dock after the recorder and the cursor tracking have started. */
export function finalizeRecordingStart(dock: Dock, backend: RecordingBackend): void {
  dock.update({ pendingRecordingBar: false, recordingBackend: backend, dockState: 'recording', view: 'recording' });
  keepBarOnScreen(dock);
  addPerformanceDetails(dock, { backend });
  const { performanceRun } = dock.fields;
  if (performanceRun) recordRecorderDuration(dock, 'record-start-total', performanceRun.startedAtMs);
  startElapsedTimer(dock);
  void quietly(offeredBridge().warmCurrentDesktopWallpaper?.());
}

async function startRecorder(dock: Dock, request: RecordingStartRequest): Promise<boolean> {
  const start = () => {
    const started = startScreenRecording(dock, request);
    showPendingRecordingBar(dock);
    return started;
  };
  try {
    const hasCounted = request.countdownSeconds !== null;
    const started = hasCounted ? measureRecorderDuration(dock, 'record-countdown-to-start', {}, start) : start();
    finalizeRecordingStart(dock, await started);
    return true;
  } catch (error) {
    if (request.lockAreaOverlay) void quietly(getPageBridge().unlockAreaOverlay());
    handleRecordingStartFailure(dock, 'Failed to start recording:', error);
    return false;
  }
}

/**
 * Starts the recording without a countdown. Resolves with whether the recorder has started. Never rejects; failures are
 * shown to the user. A stop waits for this promise.
 */
function startRecordingNow(dock: Dock, askedFor: RecordingStartRequest): Promise<boolean> {
  const request = { ...askedFor, ...chosenInputs(dock) };
  addPerformanceDetails(dock, describeInputs(request));
  dock.update({ countdownActive: false, countdown: null });
  if (isMicrophoneAwaited(dock)) dock.update({ recordingNotice: MICROPHONE_NOTICE });
  const started = startRecorder(dock, request);
  dock.fields.pendingCountdownRequest = null;
  dock.fields.lastRequest = request;
  dock.fields.runningStart = started;
  return started;
}

async function startRecordingAfterCountdown(dock: Dock, request: RecordingStartRequest): Promise<void> {
  const startMs = performance.now();
  const success = await startRecordingNow(dock, request);
  recordRecorderDuration(dock, 'record-activation-after-countdown', startMs, { success });
}

/**
 * Prepares the screen for the recording: closes all overlays except for a recorded area, and waits for the desktop
 * icons.
 */
async function prepareScreen(dock: Dock, request: RecordingStartRequest): Promise<void> {
  const bridge = getPageBridge();
  const iconsChanged = applyIconChoice(dock, request);
  await Promise.all([
    quietly(request.lockAreaOverlay ? bridge.lockAreaOverlay() : bridge.closeAreaOverlay()),
    quietly(bridge.closeWindowSelect()),
    quietly(bridge.closeDisplaySelect()),
  ]);
  if (request.restoreDockAfterSelection) await bridge.showDock();
  await iconsChanged;
}

/** Counts down with a sound for each second, then starts the recording. Stops if a newer action has started. */
async function countDown(
  dock: Dock,
  request: RecordingStartRequest,
  seconds: number,
  isCurrent: () => boolean,
): Promise<void> {
  let iconsChanged = Promise.resolve();
  for (let countdown = seconds; countdown > 0; countdown -= 1) {
    dock.update({ countdown });
    void quietly(getPageBridge().playRecordingSound());
    await new Promise((resolve) => setTimeout(resolve, 1000));
    if (!isCurrent()) return;
    // Hides or shows the desktop icons again, since the setting may have changed during the countdown.
    iconsChanged = applyIconChoice(dock, request);
  }
  await iconsChanged;
  if (!isCurrent()) return;
  await startRecordingAfterCountdown(dock, request);
}

/** Starts a recording, after a countdown if requested. Rejects if the screen can't be prepared. */
export async function beginRecordingOrCountdown(dock: Dock, request: RecordingStartRequest): Promise<void> {
  // Ignores a second click while a recording is starting or running.
  if (dock.state.pendingRecordingBar || isRecording(dock)) return;
  const { countdownSeconds, lockAreaOverlay } = request;
  const isCurrent = dock.fields.countdownGeneration.begin();
  beginPerformanceRun(dock, request);
  dock.fields.pendingCountdownRequest = request;
  // `countdownActive` is set even without a countdown, so that Escape can cancel the preparation.
  dock.update({
    ...modalsClosed,
    countdownActive: true,
    sourcePickerOpen: false,
    failure: null,
    recordingNotice: null,
  });
  try {
    await prepareScreen(dock, request);
  } catch (error) {
    if (!isCurrent()) return;
    if (lockAreaOverlay) await quietly(getPageBridge().unlockAreaOverlay());
    throw error;
  }
  if (!isCurrent()) return;
  if (countdownSeconds === null) {
    await startRecordingNow(dock, request);
    return;
  }
  startRecordingPreflight(dock, request);
  void quietly(getPageBridge().warmCurrentDesktopWallpaper());
  void countDown(dock, request, Math.max(1, countdownSeconds), isCurrent);
}

export function cancelCountdown(dock: Dock): void {
  if (dock.fields.pendingCountdownRequest?.lockAreaOverlay) void quietly(getPageBridge().unlockAreaOverlay());
  void restoreDockFromHiddenState(dock);
}

/** Cancels a countdown when Escape is pressed in the dock. Returns a function that stops listening. */
export const followCountdownEscape = (dock: Dock): (() => void) =>
  dock.watch(
    ({ countdown }) => [countdown !== null],
    (isCounting) => {
      if (!isCounting) return;
      const handleKey = (event: KeyboardEvent) => {
        if (event.key !== 'Escape') return;
        event.preventDefault();
        cancelCountdown(dock);
      };
      window.addEventListener('keydown', handleKey);
      return () => window.removeEventListener('keydown', handleKey);
    },
  );
