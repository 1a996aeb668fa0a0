import { offeredBridge } from '#page-services/page-bridge';
import type { Dock } from '../dock-store';
import { quietly } from '../quietly';
import { followCountdownEscape } from './begin-recording';
import { followEscape } from './close-dock';
import { followDrawing } from './drawing';
import { stopElapsedTicker } from './elapsed-timer';
import { followCameraBubble, keepCameraWarm } from './media/camera';
import { followRecorder } from './recorder-events';
import { followSelections } from './selections';

/** Shows the dock for a message, since another window may have hidden it. */
const showDockForMessages = (dock: Dock) =>
  dock.watch(
    ({ failure, recordingNotice }) => [failure, recordingNotice],
    (...messages) => {
      if (messages.some((message) => message !== null)) void quietly(offeredBridge().showDock?.());
    },
  );

/** Starts all listeners for recordings and screenshots. Returns a function that stops them. */
export function followRecording(dock: Dock): () => void {
  const stops = [
    ...followRecorder(dock),
    ...followSelections(dock),
    ...followDrawing(dock),
    ...followEscape(dock),
    followCountdownEscape(dock),
    keepCameraWarm(dock),
    followCameraBubble(dock),
    showDockForMessages(dock),
    () => stopElapsedTicker(dock),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
