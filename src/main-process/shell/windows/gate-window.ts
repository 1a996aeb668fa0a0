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

/** Resizes the window to its page's content. Invalid sizes are replaced by the default. */
export function fitGateWindow(window: BrowserWindow, width: unknown, height: unknown): void {
  const read = (length: unknown, usual: number) =>
    Number.isFinite(length) && Number(length) > 0 ? Math.round(Number(length)) : usual;
  window.setBounds(getCentredBounds(read(width, GATE_WIDTH), read(height, GATE_HEIGHT)), false);
}

/** Makes the window's transparent area click-through. By default, the page still gets pointer moves there. */
export function setGateClickThrough(window: BrowserWindow, isIgnored: unknown, options: unknown): void {
  window.setIgnoreMouseEvents(Boolean(isIgnored), { forward: isJsonObject(options) ? options.forward === true : true });
}

/** Brings an open sign-in or onboarding window to the front. Returns false if there is none. */
export function bringGateForward(window: BrowserWindow | null): boolean {
  if (!isLiveWindow(window)) return false;
  window.setBounds(getCentredBounds());
  if (!window.isVisible()) window.show();
  window.focus();
  return true;
}

/**
 * Opens the sign-in or onboarding window in front of everything else. Waits until questions of other windows have been
 * answered.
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
