import { globalShortcut } from 'electron';
import { services } from '../../services';
import { sendToPage } from '../../shell/ipc/register-ipc';
import { dockState, getDock } from '../dock/dock-state';

const ACCELERATOR = 'Alt+D';

function register(): boolean {
  try {
    const isRegistered = globalShortcut.register(ACCELERATOR, toggleDrawing);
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

let isWanted = false;

/** Drawing has its shortcut only while the bar of a recording is in view. True when it is registered afterwards. */
export function setRecordingDrawShortcutActive(isActive: boolean): boolean {
  isWanted = isActive;
  if (!isActive) {
    globalShortcut.unregister(ACCELERATOR);
    return false;
  }
  if (globalShortcut.isRegistered(ACCELERATOR)) return true;
  return services.shell.isFullyAuthorized() && dockState.surface === 'bar' && register();
}

/** A quit that was called off has taken it. */
export const resumeRecordingDrawShortcut = () => setRecordingDrawShortcutActive(isWanted);
