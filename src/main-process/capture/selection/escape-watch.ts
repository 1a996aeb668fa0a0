import { globalKeys } from '../../shell/global-keys';
import { sendToDock } from '../dock/send-to-dock';
import { areaSelection } from './area-selection';
import { pickers } from './pickers';

const ESCAPE = 'Escape';

/**
 * Cancels the open selection or picker when Escape was pressed. If there is none, the dock decides what Escape does.
 */
function handleEscape(): void {
  if (areaSelection.isAreaSelectionShown) areaSelection.handleEscape();
  else if (pickers.isWindowPickerShown) pickers.cancelWindowSelection();
  else if (pickers.isDisplayPickerShown) pickers.cancelDisplaySelection();
  else sendToDock('dock:esc-fired');
}

/**
 * Registers or removes Escape as a global shortcut, since the overlays open without the focus. While registered, no
 * other application receives the key.
 */
export function watchEscape(isWatched: boolean): void {
  globalKeys.unregister(ESCAPE);
  if (isWatched) globalKeys.register(ESCAPE, handleEscape);
}
