import { app, type WebContents } from 'electron';
import { appWindows, isLiveWindow } from '../../app-state';
import { isMac } from '../../platform';
import { services } from '../../services';
import { isDockWindowSender } from '../ipc/sender-windows';

/**
 * Shows a dialog so that it can be clicked. Dialogs don't react if the application is inactive, which the dock doesn't
 * change, or if they are below the dock's window. If another window's page is the `asker`, the dock stays as it is.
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
