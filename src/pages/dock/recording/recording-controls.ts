/*
 * Pauses, resumes, discards and restarts a recording from the dock. If the page itself records, a
 * pause or resume is applied at once. With the system's recorder, the dock only sends a request,
 * and `applyPause` or `applyResume` runs when the recorder's confirmation arrives. Deleting sets
 * `stopping`, which blocks the other actions until everything is torn down.
 */
import { getPageBridge, offeredBridge } from '#page-services/page-bridge';
import type { Dock } from '../dock-store';
import { quietly } from '../quietly';
import { addSliceMarker, pauseElapsedTimer, startElapsedTimer } from './elapsed-timer';
import { recordAgain } from './record-action';
import { clearPendingRecorderAction, discardRecorders, isRecording } from './recording-session';
import { returnToControls } from './stop-recording';

/** Pauses everything but the system's recorder, which has already paused at the given time. */
export function applyPause(dock: Dock, pausedAtEpochMs = Date.now()): void {
  const { screenRecorder, cameraRecorder } = dock.fields;
  const bridge = offeredBridge();
  // `applyResume` subtracts this from its own time, so both must be in epoch milliseconds.
  dock.fields.screenPausedAtEpochMs = pausedAtEpochMs;
  addSliceMarker(dock);
  void quietly(bridge.pauseCursorTracking?.());
  void quietly(bridge.closeDrawOverlay?.());
  void quietly(bridge.pauseAnnotationRecording?.());
  cameraRecorder?.pause();
  screenRecorder?.pause();
  pauseElapsedTimer(dock);
  dock.update({ isDrawing: false, dockState: 'paused' });
}

/**
 * Also runs when the system's recorder confirms a resume, with the time it reports. The length of
 * the pause then follows that recorder's clock readings, not the arrival of the events.
 */
export function applyResume(dock: Dock, resumedAtEpochMs = Date.now()): void {
  const { fields } = dock;
  const { screenRecorder, cameraRecorder } = fields;
  const bridge = offeredBridge();
  void quietly(bridge.resumeCursorTracking?.());
  void quietly(bridge.resumeAnnotationRecording?.());
  void quietly(bridge.prepareDrawOverlay?.());
  cameraRecorder?.resume();
  screenRecorder?.resume();
  fields.screenPausedMs += resumedAtEpochMs - fields.screenPausedAtEpochMs;
  // Needs the camera resumed and the screen's total updated first, since it compares both totals.
  // If the screen has paused for 2000 ms and the camera for 2100 ms, it adds 0.1. Each entry
  // covers all pauses so far, not just the last one.
  if (cameraRecorder) fields.cameraPauseShiftsSeconds.push((cameraRecorder.pausedMs - fields.screenPausedMs) / 1000);
  startElapsedTimer(dock);
  fields.isTrackResumed = true;
  dock.update({ dockState: 'recording' });
}

/** Asks the system's recorder to pause or resume. The bar changes after the confirmation. */
function askNativeRecorder(dock: Dock, action: 'pause' | 'resume'): void {
  const { sckPause, sckResume } = getPageBridge();
  // Set before the call, because a confirmation changes the dock only if it matches the pending
  // action.
  dock.fields.pendingNativeAction = action;
  dock.update({ nativePauseResumePending: true });
  (action === 'pause' ? sckPause() : sckResume()).catch((error) => {
    clearPendingRecorderAction(dock);
    console.error(`Failed to ${action} native SCK recording:`, error);
  });
}

export function pauseRecording(dock: Dock): void {
  const { recordingBackend, dockState, stopping } = dock.state;
  if (recordingBackend === 'idle' || dockState !== 'recording' || stopping) return;
  if (dock.fields.isNativeRecording) askNativeRecorder(dock, 'pause');
  else applyPause(dock);
}

export function resumeRecording(dock: Dock): void {
  const { recordingBackend, dockState, stopping } = dock.state;
  if (recordingBackend === 'idle' || dockState !== 'paused' || stopping) return;
  if (dock.fields.isNativeRecording) askNativeRecorder(dock, 'resume');
  else applyResume(dock);
}

/** Stops and deletes the current recording. Resolves with false if there is none. */
async function deleteRecording(dock: Dock): Promise<boolean> {
  if (dock.state.stopping || !isRecording(dock)) return false;
  const bridge = offeredBridge();
  // Set before the first `await`, so that a second click on discard or restart returns early.
  dock.update({ stopping: true, pendingRecordingBar: false, recordingNotice: null });
  clearPendingRecorderAction(dock);
  // Lets a start that is still under way finish first, so that it can't set up anything after the
  // teardown below.
  await dock.fields.runningStart;
  await Promise.all([
    quietly(dock.fields.isNativeRecording ? bridge.sckTerminate?.() : undefined),
    discardRecorders(dock),
    quietly(bridge.stopCursorTracking?.()),
    quietly(bridge.closeDrawOverlay?.()),
    quietly(bridge.terminateAnnotationRecording?.()),
  ]);
  // Present if the recording was already being saved. Its files are then deleted as well.
  await dock.fields.finish?.discard();
  returnToControls(dock);
  dock.update({ stopping: false });
  return true;
}

export async function discardRecording(dock: Dock): Promise<void> {
  if (!(await deleteRecording(dock))) return;
  const bridge = offeredBridge();
  void quietly(bridge.hideDesktopIcons?.(false));
  // Keeps a selected area visible for the next recording.
  void quietly(dock.state.captureMode === 'area' ? bridge.unlockAreaOverlay?.() : bridge.closeAreaOverlay?.());
  void quietly(bridge.closeWindowSelect?.());
}

/** Deletes the recording and starts again, without showing the desktop icons in between. */
export async function restartRecording(dock: Dock): Promise<void> {
  // Does nothing if there was no recording to delete, or if it is already being stopped.
  if (await deleteRecording(dock)) await recordAgain(dock);
}
