import type { RecordingHandoff } from '#contracts/editing/editor-launch';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { getPageBridge } from '#page-services/page-bridge';
import type { RecordingNotice } from '../dock-state';
import type { Dock } from '../dock-store';
import { resetDockViewState } from '../dock-views';
import { describeFailure } from './describe-failure';
import { resetElapsedTimer, stopElapsedTicker } from './elapsed-timer';
import { releaseWarmCamera } from './media/camera';
import { measureRecorderDuration, recordRecorderDuration } from './performance-run';
import { beginRecordingFinish, LostRecordingError, placeCamera, type RecordingFinish } from './recording-finish';
import { clearPendingRecorderAction, isRecording, releaseRecorders, resetRecordingBuffers } from './recording-session';

class UnsavedCursorError extends Error {}

async function saveCursor(finish: RecordingFinish): Promise<string | null> {
  if (finish.omitsCursor) return null;
  return finish.saveCursor().catch((error) => {
    throw new UnsavedCursorError(describeFailure(error));
  });
}

/** Saves the drawings. If this fails, the recording is opened without them. */
const saveAnnotations = (finish: RecordingFinish) =>
  finish.saveAnnotations().catch((error) => {
    console.error('[recording] The recording stays without its strokes:', error);
    return null;
  });

async function openInEditor(dock: Dock, finish: RecordingFinish): Promise<RecordingHandoff> {
  const { backend } = finish;
  const { hasMicAudio, ...facts } = finish.facts;
  const cursorSaved = saveCursor(finish);
  // Prevents an unhandled rejection. The promise is awaited later, unless saving the video fails first.
  cursorSaved.catch(() => {});
  const screen = await finish.saveScreen();
  const { videoPath, videoPaths } = screen;
  const camera = await finish.saveCamera();
  const cursorPath = await cursorSaved;
  const annotationPath = await saveAnnotations(finish);
  const handoff: RecordingHandoff = {
    videoPath,
    ...(videoPaths && { videoPaths }),
    ...(cursorPath && { cursorPath }),
    annotationPath,
    hasMicAudio,
    ...(camera && { cameraPath: camera.filePath, ...placeCamera(dock, screen, camera) }),
    ...facts,
  };
  finish.mayBeOpenInEditor = true;
  await measureRecorderDuration(dock, 'record-open-editor', { backend }, () =>
    getPageBridge().openEditorWindow(JSON.stringify(handoff)),
  );
  return handoff;
}

function trackRecording({ state, fields }: Dock, { hasMicAudio, cameraPath }: RecordingHandoff): void {
  const { performanceRun } = fields;
  trackEvent('recording_completed', {
    mode: state.captureMode.replace('-', '_'),
    fps: state.fps,
    has_mic: hasMicAudio,
    has_camera: cameraPath !== undefined,
    used_countdown: typeof performanceRun?.details.countdownSeconds === 'number',
    used_draw: fields.hasUsedDrawing,
    duration_seconds: performanceRun && Math.round((performance.now() - performanceRun.startedAtMs) / 1000),
  });
}

/** Returns to the controls, ready for the next recording. */
export function returnToControls(dock: Dock): void {
  dock.fields.isNativeRecording = false;
  releaseRecorders(dock);
  releaseWarmCamera(dock);
  clearPendingRecorderAction(dock);
  resetRecordingBuffers(dock);
  resetElapsedTimer(dock);
  resetDockViewState(dock, 'dock', { dockState: 'idle', isDrawing: false, pendingRecordingBar: false });
}

/**
 * Returns the notice about the end of a recording. If the recording has ended by itself, the notice gives the reason
 * first, since the user may still be talking, and then `rest`.
 */
const describeEnd = ({ endReason }: RecordingFinish, notice: RecordingNotice, rest: string): RecordingNotice =>
  endReason === null ? notice : { ...notice, title: 'The recording has ended', message: `${endReason} ${rest}` };

function describeOpened(finish: RecordingFinish, isCameraLost: boolean): RecordingNotice | null {
  if (finish.endReason === null && !isCameraLost) return null;
  const notice = { title: 'The recording has no camera', message: 'Its video could not be saved.' };
  const exception = isCameraLost ? ", but the camera's video could not be saved" : '';
  return describeEnd(finish, notice, `What was recorded until then is open in the editor${exception}.`);
}

/**
 * Returns a notice with the possible actions after a failed stop. The recording is kept, whichever the user chooses.
 */
function describeStopFailure(dock: Dock, finish: RecordingFinish, error: unknown): RecordingNotice {
  const message = describeFailure(error);
  const cause = message === finish.endReason ? '' : ` ${message}`;
  const retry = { label: 'Try again', run: () => void stopRecording(dock) };
  if (!(error instanceof UnsavedCursorError)) {
    const notice = { title: "Couldn't finish the recording", message, actions: [retry] };
    return describeEnd(finish, notice, `What was recorded until then could not be opened yet.${cause}`);
  }
  const omitCursor = () => {
    finish.omitsCursor = true;
    void stopRecording(dock);
  };
  const notice = {
    title: "Couldn't save the mouse cursor",
    message: `The recording itself is complete. ${message}`,
    actions: [{ label: 'Open without cursor', run: omitCursor }, retry],
  };
  return describeEnd(finish, notice, `What was recorded until then is saved, but not the mouse cursor.${cause}`);
}

/** Saves the recording and opens it in the editor. Returns a notice for the user, or null. */
async function finishRecording(dock: Dock, reason: string | null): Promise<RecordingNotice | null> {
  const { fields } = dock;
  const startMs = performance.now();
  const hasCamera = fields.cameraRecorder !== null;
  stopElapsedTicker(dock);
  fields.finish ??= beginRecordingFinish(dock, reason);
  const { finish } = fields;
  const { backend } = finish;
  try {
    const handoff = await openInEditor(dock, finish);
    trackRecording(dock, handoff);
    returnToControls(dock);
    recordRecorderDuration(dock, 'record-stop-total', startMs, { backend });
    fields.performanceRun = null;
    return describeOpened(finish, hasCamera && !handoff.cameraPath);
  } catch (error) {
    console.error('Failed to stop the recording:', error);
    if (!(error instanceof LostRecordingError)) return describeStopFailure(dock, finish, error);
    returnToControls(dock);
    const notice = { title: 'The recording is lost', message: error.message };
    return describeEnd(finish, notice, 'Nothing of the recording could be saved.');
  }
}

/**
 * Stops the recording and opens it in the editor. After a failure, the next call continues at the failed step. `reason`
 * explains why a recording has ended by itself.
 */
export async function stopRecording(dock: Dock, reason: string | null = null): Promise<void> {
  if (dock.state.stopping || !isRecording(dock)) return;
  dock.update({ stopping: true, pendingRecordingBar: false, recordingNotice: null });
  clearPendingRecorderAction(dock);
  try {
    await dock.fields.runningStart;
    if (!isRecording(dock)) return;
    dock.update({ recordingNotice: await finishRecording(dock, reason) });
  } finally {
    dock.update({ stopping: false });
  }
}
