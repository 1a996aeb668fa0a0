import { globalShortcut } from 'electron';
import { tellDock } from '../dock/tell-dock';
import { areaSelection } from './area-selection';
import { pickers } from './pickers';

const ESCAPE = 'Escape';

/** Closes what lies on top; the dock decides when nothing of ours does. */
function handleEscape(): void {
  if (areaSelection.isAreaSelectionShown) areaSelection.handleEscape();
  else if (pickers.isWindowPickerShown) pickers.cancelWindowSelection();
  else if (pickers.isDisplayPickerShown) pickers.cancelDisplaySelection();
  else tellDock('dock:esc-fired');
}

let isWanted = false;

/** The overlays open without the focus, so Escape must reach them globally. Every other application goes without it. */
export function watchEscape(isWatched: boolean): void {
  isWanted = isWatched;
  globalShortcut.unregister(ESCAPE);
  if (isWatched) globalShortcut.register(ESCAPE, handleEscape);
}

/** A quit that was called off has taken it. */
export const resumeEscapeWatch = () => watchEscape(isWanted);
