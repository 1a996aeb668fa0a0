import type { BrowserWindow } from 'electron';
import { appWindows, isLiveWindow } from '../app-state';
import { services } from '../services';
import { assertLibraryWindowTarget } from '../shell/ipc/argument-validators';
import { registerIpc } from '../shell/ipc/register-ipc';
import { createAppWindow } from '../shell/windows/app-window';
import { getWorkWindowOptions } from '../shell/windows/work-window';

function showLibrary(library: BrowserWindow): void {
  // Shows the window before focusing it. When called from the dock or the status menu, another application is active,
  // and `focus` alone wouldn't bring the library in front of it.
  library.show();
  library.focus();
  // Updates the Dock icon after showing the window, because the icon can depend on visible windows.
  services.shell.ensureDockIcon('library-shown');
}

/** Opens the library on the dock's display, or brings it to the front. */
export function createLibraryWindow(): void {
  services.account.requireVerifiedActiveSession();
  const { library } = appWindows;
  if (isLiveWindow(library)) {
    showLibrary(library);
    return;
  }
  const window = createAppWindow({
    route: '/library',
    title: 'Dashboard',
    ...getWorkWindowOptions(),
    backgroundColor: '#0A0A0A',
  });
  appWindows.library = window;
  window.once('ready-to-show', () => showLibrary(window));
  // Also updates the Dock icon when the system shows the window by itself, as when a hidden application is shown again.
  window.on('show', () => services.shell.ensureDockIcon('library-shown'));
  window.once('closed', () => {
    if (appWindows.library === window) appWindows.library = null;
    services.shell.ensureDockIcon('library-closed');
  });
}

export function registerLibraryWindow(): void {
  registerIpc('open-library-window', (_event, target) => {
    assertLibraryWindowTarget(target);
    createLibraryWindow();
  });
  registerIpc('library:consume-navigate-target', () => null);
}
