import { app, BrowserWindow, type Display, type MenuItemConstructorOptions, screen } from 'electron';
import { appWindows, isLiveWindow } from '../../app-state';
import { services } from '../../services';
import { getPreferredEditorWindow } from './active-editor-window';

const nameOf = (display: Display, index: number) =>
  display.internal ? 'Built-in Display' : display.label?.trim() || `Display ${index + 1}`;

/** Returns the window to move: the focused dock or editor, or else the visible dock, or else the last used editor. */
function getMoveToDisplayTargetWindow(): BrowserWindow | null {
  const { dock, recordingEditor, captureEditor } = appWindows;
  const focused = BrowserWindow.getFocusedWindow();
  if (focused && [dock, recordingEditor, captureEditor].includes(focused)) return focused;
  if (isLiveWindow(dock) && dock.isVisible()) return dock;
  return getPreferredEditorWindow();
}

function moveWindowToDisplay(window: BrowserWindow, display: Display): void {
  if (window === appWindows.dock) services.captureDock.moveDockToDisplay(display);
  else window.setBounds(display.workArea);
}

/** Whether the window can be moved to another display. Windows in full screen stay on theirs. */
const canMove = () => getMoveToDisplayTargetWindow()?.isFullScreen() !== true;

/** Calls back when the menu item must be enabled or disabled. */
export function onMoveToDisplayChange(callback: () => void): void {
  let couldMove = canMove();
  const compare = () => {
    if (canMove() === couldMove) return;
    couldMove = !couldMove;
    callback();
  };
  app.on('browser-window-focus', compare);
  app.on('browser-window-created', (_event, window) => {
    window.on('enter-full-screen', compare).on('leave-full-screen', compare).on('closed', compare);
  });
}

export function buildMoveToDisplayMenuItem(): MenuItemConstructorOptions {
  const displays = screen.getAllDisplays();
  if (displays.length < 2 || !canMove()) return { label: 'Move to Display', enabled: false };
  return {
    label: 'Move to Display',
    submenu: displays.map((display, index) => ({
      label: nameOf(display, index),
      click() {
        const window = getMoveToDisplayTargetWindow();
        if (window) moveWindowToDisplay(window, display);
      },
    })),
  };
}
