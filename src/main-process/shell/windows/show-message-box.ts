import { dialog, type MessageBoxOptions } from 'electron';
import { appWindows, isLiveWindow } from '../../app-state';
import { services } from '../../services';
import { getPreferredEditorWindow } from './active-editor-window';
import { showInFront } from './show-in-front';

/**
 * Shows a message box, attached to an editor or the library if one is visible, or else to the dock. On macOS, a box
 * without a parent blocks the main process until it is answered, and with it the cursor track of a running recording.
 */
export function showMessageBox(options: MessageBoxOptions) {
  const dock = appWindows.dock && services.cursorTracker.isTracking ? appWindows.dock : null;
  const candidates = [getPreferredEditorWindow(), appWindows.library, dock];
  const parent = candidates.find((window) => isLiveWindow(window) && window.isVisible() && !window.isMinimized());
  return showInFront(
    () => (parent ? dialog.showMessageBox(parent, options) : dialog.showMessageBox(options)),
    parent?.webContents,
  );
}
