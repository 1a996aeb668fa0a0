import { app, type WebContents } from 'electron';
import { appWindows, isLiveWindow } from '../../app-state';
import { isMac } from '../../platform';
import { services } from '../../services';
import { isDockWindowSender } from '../ipc/sender-windows';

/**
 * Shows a dialog in front of everything else, so that it can be clicked. Activates the application, because a click on
 * the dock doesn't, and lowers the dock below the dialog.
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
