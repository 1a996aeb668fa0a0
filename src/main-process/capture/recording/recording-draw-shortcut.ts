/*
 * Claims a global key while the dock shows its bar and passes presses on to the dock's page. One
 * exported function switches it on and off. A press that finds no dock, or another surface,
 * switches it off as well.
 */
import { services } from '../../services';
import { globalKeys } from '../../shell/global-keys';
import { sendToPage } from '../../shell/ipc/register-ipc';
import { dockState, getDock } from '../dock/dock-state';

const ACCELERATOR = 'Alt+D';

function register(): boolean {
  try {
    const isRegistered = globalKeys.register(ACCELERATOR, toggleDrawing);
    if (!isRegistered) console.warn(`[shortcuts] Failed to register ${ACCELERATOR} for drawing.`);
    return isRegistered;
  } catch (error) {
    console.warn(`[shortcuts] Invalid accelerator ${ACCELERATOR} for drawing:`, error);
    return false;
  }
}

function toggleDrawing(): void {
  const dock = getDock();
  if (dock && dockState.surface === 'bar') sendToPage(dock.webContents, 'recording:toggle-draw');
  else setRecordingDrawShortcutActive(false);
}

/** Registers the shortcut for drawing while the bar of a recording is visible. Returns whether it is registered. */
export function setRecordingDrawShortcutActive(isActive: boolean): boolean {
  if (!isActive) {
    globalKeys.unregister(ACCELERATOR);
    return false;
  }
  if (globalKeys.isRegistered(ACCELERATOR)) return true;
  // The key is requested only after both checks pass, and a failed registration is answered with
  // false, not with an error.
  return services.shell.isFullyAuthorized() && dockState.surface === 'bar' && register();
}
