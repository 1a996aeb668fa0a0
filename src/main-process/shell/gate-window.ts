import { app, type BrowserWindow, type Rectangle, screen } from 'electron';
import type { TrustedWindowRole } from '#contracts/channels/define';
import { isLiveWindow } from '../app-state';
import { createAppWindow } from './app-window';

const GATE_WIDTH = 500;
const GATE_HEIGHT = 600;

function getCentredBounds(): Rectangle {
  const { x, y, width, height } = screen.getPrimaryDisplay().workArea;
  return {
    x: Math.round(x + (width - GATE_WIDTH) / 2),
    y: Math.round(y + (height - GATE_HEIGHT) / 2),
    width: GATE_WIDTH,
    height: GATE_HEIGHT,
  };
}

/** Brings the open window of a gate back to its place in front; false when there is none. */
export function bringGateForward(window: BrowserWindow | null): boolean {
  if (!isLiveWindow(window)) return false;
  window.setBounds(getCentredBounds());
  if (!window.isVisible()) window.show();
  window.focus();
  return true;
}

/** Opens a window that stands before the main application: it comes up in front of whatever the user looks at. */
export function openGateWindow(route: string, role: TrustedWindowRole, title: string): BrowserWindow {
  const window = createAppWindow({
    route,
    role,
    title,
    ...getCentredBounds(),
    frame: false,
    transparent: true,
    backgroundColor: '#00000000',
    hasShadow: false,
    resizable: false,
    movable: false,
    fullscreenable: false,
    maximizable: false,
  });
  window.once('ready-to-show', () => {
    window.show();
    app.focus({ steal: true });
  });
  return window;
}
