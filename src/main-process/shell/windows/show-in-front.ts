import { app } from 'electron';
import { appWindows, isLiveWindow } from '../../app-state';
import { isMac } from '../../platform';
import { services } from '../../services';

/**
 * Shows a dialog where it takes clicks. The dock never makes the application active, and a dialog of an inactive one
 * takes none; neither does one below the dock's window, which is far larger than its bar.
 */
export async function showInFront<Result>(showDialog: () => Result | Promise<Result>): Promise<Result> {
  if (isMac()) app.focus({ steal: true });
  const takeMouseAgain = isLiveWindow(appWindows.dock) ? services.captureDock.letMouseThrough() : () => {};
  try {
    return await showDialog();
  } finally {
    takeMouseAgain();
  }
}
