import { BrowserWindow } from 'electron';
import { isLiveWindow } from '../../app-state';
import { registerIpc, sendToPage } from '../ipc/register-ipc';

const isShown = (window: BrowserWindow | null) => isLiveWindow(window) && window.isVisible() && !window.isMinimized();

/** Tells a window's page whenever the window is shown or hidden. */
export function tellPageWhenShown(window: BrowserWindow): void {
  // Keeps a reference to the page, because a closing window is hidden only after it has lost its page.
  const page = window.webContents;
  let wasShown = isShown(window);
  // Informs the page only if the window's visibility has changed. On macOS, "hide" and "show" also fire when another
  // window covers and uncovers it.
  const tellChange = () => {
    if (isShown(window) === wasShown) return;
    wasShown = !wasShown;
    sendToPage(page, 'window:shown-change', wasShown);
  };
  window.on('show', tellChange);
  window.on('restore', tellChange);
  window.on('hide', tellChange);
  window.on('minimize', tellChange);
}

export function registerWindowShown(): void {
  registerIpc('window:is-shown', ({ sender }) => isShown(BrowserWindow.fromWebContents(sender)));
}
