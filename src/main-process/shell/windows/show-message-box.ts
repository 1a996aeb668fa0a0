import { dialog, type MessageBoxOptions } from 'electron';
import { appWindows, isLiveWindow } from '../../app-state';
import { services } from '../../services';
import { getPreferredEditorWindow } from './active-editor-window';
import { showInFront } from './show-in-front';

/**
 * Attaches the box to an editor or the library when one is in view. On macOS a box without a parent blocks the main
 * process until it is answered, and with it a running recording's cursor track: then even the small dock is a better one.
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
