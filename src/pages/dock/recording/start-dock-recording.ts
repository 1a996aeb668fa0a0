/*
 * Starts the listeners of the dock's recording features and collects their stop functions in one
 * list. Some features return several stops and are spread, others return one. The returned
 * function calls them in list order, ending with the elapsed-time ticker.
 */
import type { Dock } from '../dock-store';
import { followCountdownEscape } from './begin-recording';
import { followCameraBubble, keepCameraWarm } from './camera';
import { followEscape } from './close-dock';
import { followDrawing } from './drawing';
import { stopElapsedTicker } from './elapsed-timer';
import { followRecorder } from './recorder-news';
import { followSelections } from './selections';

/** Follows everything that a recording or a screenshot depends on. Gives the function that ends it. */
export function startDockRecording(dock: Dock): () => void {
  const stops = [
    ...followRecorder(dock),
    ...followSelections(dock),
    ...followDrawing(dock),
    ...followEscape(dock),
    followCountdownEscape(dock),
    keepCameraWarm(dock),
    followCameraBubble(dock),
    () => stopElapsedTicker(dock),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
