import { type Display, screen } from 'electron';
import { appWindows, isLiveWindow } from '../app-state';
import { services } from '../services';
import { createAppWindow } from '../shell/app-window';
import { assertLibraryWindowTarget } from '../shell/argument-validators';
import { registerIpc } from '../shell/register-ipc';

function getDisplayOfDock(): Display {
  const { dock } = appWindows;
  return isLiveWindow(dock) ? screen.getDisplayMatching(dock.getBounds()) : screen.getPrimaryDisplay();
}

/** Opens the library on the display of the dock, or brings it forward. */
export function createLibraryWindow(): void {
  services.account.requireVerifiedActiveSession();
  const { library } = appWindows;
  if (isLiveWindow(library)) {
    if (!library.isVisible()) library.show();
    library.focus();
    return;
  }
  const window = createAppWindow({
    route: '/library',
    title: 'Dashboard',
    ...getDisplayOfDock().workArea,
    minWidth: 900,
    minHeight: 600,
    backgroundColor: '#0A0A0A',
    titleBarStyle: 'hiddenInset',
    trafficLightPosition: { x: 20, y: 25 },
  });
  appWindows.library = window;
  window.once('ready-to-show', () => {
    window.show();
    window.focus();
  });
  window.once('closed', () => {
    if (appWindows.library === window) appWindows.library = null;
  });
  services.shell.ensureDockIcon('library-opened');
}

export function registerLibraryWindow(): void {
  registerIpc('open-library-window', (_event, target) => {
    assertLibraryWindowTarget(target);
    createLibraryWindow();
  });
}
