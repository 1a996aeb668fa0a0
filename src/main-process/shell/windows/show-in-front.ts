import { app } from 'electron';
import { appWindows, isLiveWindow } from '../../app-state';
import { isMac } from '../../platform';
import { services } from '../../services';

/**
 * Shows a dialog where it takes clicks. The dock never makes the application active, and a dialog of an inactive one
 * takes none; neither does one below the dock's window, which floats over all others.
 */
export async function showInFront<Result>(showDialog: () => Result | Promise<Result>): Promise<Result> {
  if (isMac()) app.focus({ steal: true });
  const riseAgain = isLiveWindow(appWindows.dock) ? services.captureDock.stayBelowDialog() : () => {};
  try {
    return await showDialog();
  } finally {
    riseAgain();
  }
}
