import { BrowserWindow } from 'electron';
import { registerIpc, sendToPage } from '../ipc/register-ipc';

/** Tells a window's page each time the window is shown or hidden. */
export function tellPageWhenShown(window: BrowserWindow): void {
  // A window that closes is hidden when it has no page any more.
  const page = window.webContents;
  const tell = (isShown: boolean) => () => sendToPage(page, 'window:shown-change', isShown);
  window.on('show', tell(true));
  window.on('restore', tell(true));
  window.on('hide', tell(false));
  window.on('minimize', tell(false));
}

export function registerWindowShown(): void {
  registerIpc('window:is-shown', ({ sender }) => {
    const window = BrowserWindow.fromWebContents(sender);
    return window?.isVisible() === true && !window.isMinimized();
  });
}
