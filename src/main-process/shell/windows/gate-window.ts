import { app, type BrowserWindow, type Rectangle, screen } from 'electron';
import { isJsonObject } from '#contracts/base/json';
import { isLiveWindow } from '../../app-state';
import { type AppWindowOptions, createAppWindow, seeThrough } from './app-window';

const GATE_WIDTH = 500;
const GATE_HEIGHT = 600;

function getCentredBounds(width = GATE_WIDTH, height = GATE_HEIGHT): Rectangle {
  const { workArea } = screen.getPrimaryDisplay();
  return {
    x: Math.round(workArea.x + (workArea.width - width) / 2),
    y: Math.round(workArea.y + (workArea.height - height) / 2),
    width,
    height,
  };
}

/** Gives the window the size that its page measured. An invalid length is replaced by the usual one. */
export function fitGateWindow(window: BrowserWindow, width: unknown, height: unknown): void {
  const read = (length: unknown, usual: number) =>
    Number.isFinite(length) && Number(length) > 0 ? Math.round(Number(length)) : usual;
  window.setBounds(getCentredBounds(read(width, GATE_WIDTH), read(height, GATE_HEIGHT)), false);
}

/** Lets clicks beside the page's panel through. The page still hears the pointer move, unless it asks not to. */
export function setGateClickThrough(window: BrowserWindow, isIgnored: unknown, options: unknown): void {
  window.setIgnoreMouseEvents(Boolean(isIgnored), { forward: isJsonObject(options) ? options.forward === true : true });
}

/** Brings the open window of a gate back to its place in front; false when there is none. */
export function bringGateForward(window: BrowserWindow | null): boolean {
  if (!isLiveWindow(window)) return false;
  window.setBounds(getCentredBounds());
  if (!window.isVisible()) window.show();
  window.focus();
  return true;
}

/**
 * Opens a window that stands before the main application: it comes up in front of whatever the user looks at, but not
 * before the other windows have had the answers that they wait for.
 */
export function openGateWindow(options: AppWindowOptions, answers?: Promise<unknown>): BrowserWindow {
  const window = createAppWindow({
    ...options,
    ...getCentredBounds(),
    ...seeThrough,
    movable: false,
    fullscreenable: false,
    maximizable: false,
  });
  window.once('ready-to-show', async () => {
    await answers;
    if (window.isDestroyed()) return;
    window.show();
    app.focus({ steal: true });
  });
  return window;
}
