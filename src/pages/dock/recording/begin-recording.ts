import { getPageBridge, hasPageBridge, offeredBridge } from '#page-services/page-bridge';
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

/** A Finder that takes longer to hide its icons doesn't hold the recording up. */
const ICONS_LIMIT_MS = 3000;

/** Ends whatever comes before a recording: a picker, a countdown, a start. */
function forgetStart(dock: Dock): void {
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

/** Shows the idle controls again, and the desktop as it was. */
export async function restoreDockFromHiddenState(dock: Dock): Promise<void> {
  forgetStart(dock);
  dock.update({ view: 'controls' });
  const bridge = getPageBridge();
  // A restart has kept the desktop's icons hidden for a recording that now doesn't start.
  void quietly(bridge.hideDesktopIcons(false));
  await quietly(bridge.showDock());
}

export function handleRecordingStartFailure(dock: Dock, label: string, error: unknown): void {
  console.error(label, error);
  const message = (error instanceof Error && error.message) || label;
  forgetStart(dock);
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

/** What the person can still change while the dock counts down. */
export const chosenInputs = ({ state }: Dock): RecordingInputs => ({
  micId: state.selectedMicId,
  cameraId: state.selectedCameraId,
  fps: state.fps,
});

/** Hides or shows the icons of the desktop, as the person has chosen it for the video. */
async function applyIconChoice({ state }: Dock, { windowId }: RecordingStartRequest): Promise<void> {
  // A window's picture has no icons, and hiding them closes the Finder's own windows.
  if (windowId === undefined) await quietly(getPageBridge().hideDesktopIcons(!state.showDesktopIcons));
}

/** An editor that opens before the recorder runs hides the dock, and nothing else could stop the recording. */
function keepBarOnScreen({ state }: Dock): void {
  if (!state.dockOnScreen) void quietly(offeredBridge().showDock?.());
}

function showPendingRecordingBar(dock: Dock, request: RecordingStartRequest): void {
  // Settings that were opened during the countdown would cover the way to stop.
  dock.update({ ...modalsClosed, pendingRecordingBar: true, view: 'recording' });
  keepBarOnScreen(dock);
  // The choice may have changed during the countdown.
  void applyIconChoice(dock, request);
}

/** The recorder runs, and everything around it. */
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
    showPendingRecordingBar(dock, request);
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

/** Never rejects: the person hears of a failure. Who stops the recording waits until it has started. */
function startRecordingNow(dock: Dock, askedFor: RecordingStartRequest): Promise<boolean> {
  const request = { ...askedFor, ...chosenInputs(dock) };
  addPerformanceDetails(dock, describeInputs(request));
  dock.update({ countdownActive: false, countdown: null });
  const started = startRecorder(dock, request);
  dock.fields.pendingCountdownRequest = null;
  dock.fields.lastRequest = request;
  dock.fields.startUnderWay = started;
  return started;
}

async function startRecordingAfterCountdown(dock: Dock, request: RecordingStartRequest): Promise<void> {
  const startMs = performance.now();
  const success = await startRecordingNow(dock, request);
  recordRecorderDuration(dock, 'record-activation-after-countdown', startMs, { success });
}

/**
 * Makes the screen ready for the video: closes everything but the overlay of the area to record, brings back a dock that
 * a picker has hidden, and waits until the icons of the desktop are as the person wants them.
 */
async function clearTheScreen(dock: Dock, request: RecordingStartRequest): Promise<void> {
  const bridge = getPageBridge();
  const iconsChanged = applyIconChoice(dock, request);
  await Promise.all([
    quietly(request.lockAreaOverlay ? bridge.lockAreaOverlay() : bridge.closeAreaOverlay()),
    quietly(bridge.closeWindowSelect()),
    quietly(bridge.closeDisplaySelect()),
  ]);
  if (request.restoreDockAfterSelection) await bridge.showDock();
  await Promise.race([iconsChanged, new Promise((resolve) => setTimeout(resolve, ICONS_LIMIT_MS))]);
}

/** Shows each second with its tick, unless something newer comes. */
async function countDown(
  dock: Dock,
  request: RecordingStartRequest,
  seconds: number,
  isCurrent: () => boolean,
): Promise<void> {
  for (let countdown = seconds; countdown > 0; countdown -= 1) {
    dock.update({ countdown });
    void quietly(getPageBridge().playRecordingSound());
    await new Promise((resolve) => setTimeout(resolve, 1000));
    if (!isCurrent()) return;
  }
  await startRecordingAfterCountdown(dock, request);
}

/** What every start comes to, one at a time. Rejects when it can't even begin. */
export async function beginRecordingOrCountdown(dock: Dock, request: RecordingStartRequest): Promise<void> {
  // An earlier click has already started a recording.
  if (dock.state.pendingRecordingBar || isRecording(dock)) return;
  const { countdownSeconds, lockAreaOverlay } = request;
  const isCurrent = dock.fields.countdownGeneration.begin();
  beginPerformanceRun(dock, request);
  dock.fields.pendingCountdownRequest = request;
  // Also without a countdown: Escape has to call off a recording that waits for the screen to be ready.
  dock.update({
    ...modalsClosed,
    countdownActive: true,
    sourcePickerOpen: false,
    failure: null,
    recordingNotice: null,
  });
  try {
    await clearTheScreen(dock, request);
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

/** During a countdown, Escape in the dock calls it off. Gives the function that ends this. */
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
