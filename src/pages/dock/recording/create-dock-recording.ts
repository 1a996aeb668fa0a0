/*
 * Binds the actions for recordings, screenshots, drawing and the camera to one dock and returns
 * them as a single object. The object keeps no state of its own: each action gets the same dock
 * and reads or changes that. The listeners run only between a call of `start` and a call of the
 * function it returns, so whoever starts them has to keep that function.
 */
import { hasPageBridge, offeredBridge } from '#page-services/page-bridge';
import type { DockRecording } from '../dock-recording';
import type { Dock } from '../dock-store';
import { surfaceOf } from '../dock-views';
import {
  beginRecordingOrCountdown,
  cancelCountdown,
  followCountdownEscape,
  handleRecordingStartFailure,
} from './begin-recording';
import { followCameraBubble, keepCameraWarm, selectCamera, warmCameraForPicker, warmSelectedCamera } from './camera';
import { closeDock, followEscape } from './close-dock';
import { changeDrawingColor, followDrawing, toggleDrawing } from './drawing';
import { stopElapsedTicker } from './elapsed-timer';
import { handleRecord } from './record-action';
import { followRecorder } from './recorder-news';
import { discardRecording, pauseRecording, restartRecording, resumeRecording } from './recording-controls';
import { takeScreenshot } from './screenshots';
import { followSelections } from './selections';
import { stopRecording } from './stop-recording';

/**
 * Writes nothing until the first event, so `windowFocused` keeps its earlier value until then. The
 * handlers are held in constants because `removeEventListener` needs the same function objects
 * that were added.
 */
function followFocus(dock: Dock): () => void {
  const handleFocus = () => dock.update({ windowFocused: true });
  const handleBlur = () => dock.update({ windowFocused: false });
  window.addEventListener('focus', handleFocus);
  window.addEventListener('blur', handleBlur);
  return () => {
    window.removeEventListener('focus', handleFocus);
    window.removeEventListener('blur', handleBlur);
  };
}

/** The main process looks for updates while somebody is at the controls. */
const reportControls = (dock: Dock) =>
  dock.watch(
    (state) => [state.dockOnScreen && state.view === 'controls' && surfaceOf(state)],
    (surface) => {
      // The surface is false when the dock is off screen or shows another view, so leaving the
      // controls reports nothing. The bridge may lack this method, hence the optional call.
      if (surface) offeredBridge().reportDockSurfaceMounted?.(surface);
    },
  );

function start(dock: Dock): () => void {
  // The first four calls return lists of stop functions and are spread, while the others return a
  // single one. The ticker has no listener to start here, so it only contributes its stop.
  const stops = [
    ...followRecorder(dock),
    ...followSelections(dock),
    ...followDrawing(dock),
    ...followEscape(dock),
    followCountdownEscape(dock),
    followFocus(dock),
    reportControls(dock),
    keepCameraWarm(dock),
    followCameraBubble(dock),
    () => stopElapsedTicker(dock),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/**
 * Each member closes over `dock` and doesn't use `this`, so it can be passed on alone as a
 * callback.
 */
export const createDockRecording = (dock: Dock): DockRecording => ({
  start: () => start(dock),
  handleRecord: (micId, cameraId) => handleRecord(dock, micId, cameraId),
  takeScreenshot: () => takeScreenshot(dock),
  beginRecordingOrCountdown: (request) => beginRecordingOrCountdown(dock, request),
  cancelCountdown: () => cancelCountdown(dock),
  handleRecordingStartFailure: (label, error) => handleRecordingStartFailure(dock, label, error),
  // A browser has nowhere to keep a recording.
  stopRecording: () => (hasPageBridge() ? stopRecording(dock) : discardRecording(dock)),
  pauseRecording: () => pauseRecording(dock),
  resumeRecording: () => resumeRecording(dock),
  restartRecording: () => restartRecording(dock),
  discardRecording: () => discardRecording(dock),
  toggleDrawing: () => toggleDrawing(dock),
  changeDrawingColor: (color) => changeDrawingColor(dock, color),
  closeDock: () => closeDock(dock),
  selectCamera: (cameraId) => selectCamera(dock, cameraId),
  warmSelectedCamera: () => warmSelectedCamera(dock),
  warmCameraForPicker: () => warmCameraForPicker(dock),
});
