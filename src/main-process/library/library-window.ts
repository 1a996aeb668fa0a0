import { screen } from 'electron';
import { appWindows, isLiveWindow } from '../app-state';
import { services } from '../services';
import { createAppWindow } from '../shell/app-window';

/** Opens the library, or brings it forward. It fills the display that the dock is on. */
export function createLibraryWindow(): void {
  services.account.requireVerifiedActiveSession();
  const { library } = appWindows;
  if (isLiveWindow(library)) {
    if (!library.isVisible()) library.show();
    library.focus();
    return;
  }
  const { displayId } = services.captureDock;
  const display = screen.getAllDisplays().find(({ id }) => id === displayId) ?? screen.getPrimaryDisplay();
  const window = createAppWindow({
    route: '/library',
    title: 'Dashboard',
    ...display.workArea,
    minWidth: 900,
    minHeight: 600,
  });
  appWindows.library = window;
  window.once('ready-to-show', () => window.show());
  window.once('closed', () => {
    if (appWindows.library === window) appWindows.library = null;
  });
  services.shell.ensureDockIcon('library-opened');
}
