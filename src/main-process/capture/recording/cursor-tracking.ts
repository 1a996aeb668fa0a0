/*
 * Connects the pages' requests to one shared cursor tracker, whose samples go to the dock, and
 * saves finished cursor data as a file.
 */
import { isFiniteNumber } from '#render-model/base/numbers';
import { appWindows, isLiveWindow } from '../../app-state';
import { registerIpc } from '../../shell/ipc/register-ipc';
import { readRectangle } from '../desktop/read-rectangle';
import { CursorTracker } from './cursor-tracker';
import { saveRecordingData } from './recordings-folder';

export const cursorTracker = new CursorTracker();

export function registerCursorTracking(): void {
  registerIpc('start-cursor-tracking', (_event, captureRect, startedAtEpochMs) => {
    const area = captureRect === null || captureRect === undefined ? null : readRectangle(captureRect, 'captureRect');
    if (isLiveWindow(appWindows.dock)) {
      // A page that makes its own recording passes the start of its video. Without a finite
      // number, the times count from now. If there is no live dock, nothing is started.
      cursorTracker.start(appWindows.dock, area, isFiniteNumber(startedAtEpochMs) ? startedAtEpochMs : Date.now());
    }
  });
  registerIpc('stop-cursor-tracking', () => cursorTracker.stop());
  registerIpc('pause-cursor-tracking', () => cursorTracker.pause());
  registerIpc('resume-cursor-tracking', () => cursorTracker.resume());
  registerIpc('save-cursor-data', async (_event, cursorData) => {
    // The text is stored as it came, without being parsed, so only its type is checked.
    if (typeof cursorData !== 'string') throw new Error('The cursor data must be JSON text.');
    return saveRecordingData('cursor', cursorData);
  });
}
