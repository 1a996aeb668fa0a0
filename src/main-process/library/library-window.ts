import type { BrowserWindow } from 'electron';
import { appWindows, isLiveWindow } from '../app-state';
import { services } from '../services';
import { assertLibraryWindowTarget } from '../shell/ipc/argument-validators';
import { registerIpc } from '../shell/ipc/register-ipc';
import { createAppWindow } from '../shell/windows/app-window';
import { getWorkWindowOptions } from '../shell/windows/work-window';

function showLibrary(library: BrowserWindow): void {
  // The dock and the status menu leave another application active, over which a focus alone doesn't bring it.
  library.show();
  library.focus();
  // Not before: the icon may depend on a window that is shown.
  services.shell.ensureDockIcon('library-shown');
}

/** Opens the library on the display of the dock, or brings it forward. */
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
  // The system shows it, too, with an application that was hidden.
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
