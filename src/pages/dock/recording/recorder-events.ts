import { RECORDER_ENDED, type SCKStatusEvent } from '#contracts/capture/recording';
import { offeredBridge } from '#page-services/page-bridge';
import type { Dock } from '../dock-store';
import { addCursorPoints } from './cursor-track';
import { applyPause, applyResume } from './recording-controls';
import { clearPendingRecorderAction } from './recording-session';
import { stopRecording } from './stop-recording';

/** Handles a pause or resume of the recorder. The dock only changes if the user has requested this in the dock. */
function confirmAction(dock: Dock, action: 'pause' | 'resume', wallClock?: number): void {
  const { pendingNativeAction } = dock.fields;
  dock.fields.nativePaused = action === 'pause';
  clearPendingRecorderAction(dock);
  if (dock.state.recordingBackend !== 'native-sck' || pendingNativeAction !== action) return;
  if (action === 'pause') applyPause(dock, wallClock);
  else applyResume(dock, wallClock);
}

function handleStatus(dock: Dock, event: SCKStatusEvent): void {
  const { fields } = dock;
  if (event.status === 'firstSample') {
    if (event.firstSampleWallClock === undefined) return;
    fields.screenStartedAtEpochMs = event.firstSampleWallClock;
    fields.hasFirstSample = true;
    return;
  }
  if (event.status === 'paused' || event.status === 'resumed') {
    confirmAction(dock, event.status === 'paused' ? 'pause' : 'resume', event.wallClock);
    return;
  }
  clearPendingRecorderAction(dock);
  if (event.error) console.error('Native SCK status error:', event.error, event.message);
  // Stores why the recorder has ended. This error arrives before the event for the end of the recording.
  if (event.error !== RECORDER_ENDED) fields.recorderProblem = event.message ?? null;
  else if (fields.isNativeRecording) void stopRecording(dock, fields.recorderProblem ?? event.message);
}

/** Listens to the system's recorder and the cursor tracker. Returns functions that stop listening. */
export function followRecorder(dock: Dock): (() => void)[] {
  const { onSckStatus, onCursorPositionBatch } = offeredBridge();
  const stops = [
    onSckStatus?.((event) => handleStatus(dock, event)),
    onCursorPositionBatch?.((points) => addCursorPoints(dock, points)),
  ];
  return stops.filter((stop) => stop !== undefined);
}
