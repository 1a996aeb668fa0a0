import { app, type WebContents } from 'electron';
import { appWindows, isLiveWindow } from '../../app-state';
import { isMac } from '../../platform';
import { services } from '../../services';
import { isDockWindowSender } from '../ipc/sender-windows';

/**
 * Shows a dialog where it takes clicks. The dock never makes the application active, and a dialog of an inactive one
 * takes none; neither does one below the dock's window, which floats over all others. For the dialog of another window,
 * whose page is the `asker`, the dock stays as it is.
 */
export async function showInFront<Result>(
  showDialog: () => Result | Promise<Result>,
  asker?: WebContents,
): Promise<Result> {
  if (isMac()) app.focus({ steal: true });
  const isInTheWay = isLiveWindow(appWindows.dock) && (!asker || isDockWindowSender(asker));
  const riseAgain = isInTheWay ? services.captureDock.stayBelowDialog() : () => {};
  try {
    return await showDialog();
  } finally {
    riseAgain();
  }
}
