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

/** A shortcut, a picker or the editor may have hidden the dock that has something to tell. */
const showWithMessages = (dock: Dock) =>
  dock.watch(
    ({ failure, recordingNotice }) => [failure, recordingNotice],
    (...messages) => {
      if (messages.some((message) => message !== null)) void quietly(offeredBridge().showDock?.());
    },
  );

/** Follows everything that a recording or a screenshot depends on. Gives the function that ends it. */
export function followRecording(dock: Dock): () => void {
  const stops = [
    ...followRecorder(dock),
    ...followSelections(dock),
    ...followDrawing(dock),
    ...followEscape(dock),
    followCountdownEscape(dock),
    keepCameraWarm(dock),
    followCameraBubble(dock),
    showWithMessages(dock),
    () => stopElapsedTicker(dock),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
