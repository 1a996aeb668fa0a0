import { globalKeys } from '../../shell/global-keys';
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

/** The overlays open without the focus, so Escape must reach them globally. Every other application goes without it. */
export function watchEscape(isWatched: boolean): void {
  globalKeys.unregister(ESCAPE);
  if (isWatched) globalKeys.register(ESCAPE, handleEscape);
}
