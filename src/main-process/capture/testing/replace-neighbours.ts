/*
 * Lets a test swap members of services and of the capture modules for its own doubles. The real
 * module objects are changed in place, so code that has already imported them sees the doubles
 * too. Nothing here restores the originals.
 */
import type { Services } from '../../services';
import { providePartialServices } from '../../testing/provide-partial-services';
import { desktopIcons } from '../desktop/desktop-icons';
import { windowBounds } from '../desktop/window-bounds';
import { captureDock } from '../dock/capture-dock';
import { annotationRecording } from '../recording/annotation-recording';
import { cameraPreview } from '../recording/camera-preview';
import { cursorTracker } from '../recording/cursor-tracking';
import { drawOverlay } from '../recording/draw-overlay';
import { screenRecorder } from '../recording/native-recording';
import { areaFreeze } from '../screenshot/area-freeze';
import { capturePreview } from '../screenshot/preview-card';
import { areaSelection } from '../selection/area-selection';
import { pickers } from '../selection/pickers';
import { globalShortcuts } from '../shortcuts/global-shortcuts';

const imported = {
  desktopIcons,
  windowBounds,
  captureDock,
  annotationRecording,
  cameraPreview,
  cursorTracker,
  drawOverlay,
  screenRecorder,
  areaFreeze,
  capturePreview,
  areaSelection,
  pickers,
  globalShortcuts,
};

type Neighbours = Services & typeof imported;

/** Replaces services and modules around the tested code with test doubles. */
export function replaceNeighbours(entries: { [Name in keyof Neighbours]?: Partial<Neighbours[Name]> }): void {
  providePartialServices(entries);
  // Goes through the imported modules only, so an entry for a plain service is left to the call
  // above.
  for (const name of Object.keys(imported) as (keyof typeof imported)[]) {
    // Copies descriptors instead of values, so a getter in a double stays a getter. A module
    // without an entry gets an empty object and keeps its members.
    Object.defineProperties(imported[name], Object.getOwnPropertyDescriptors(entries[name] ?? {}));
  }
}
