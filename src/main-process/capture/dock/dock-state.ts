import type { BrowserWindow } from 'electron';
import type { Rectangle } from '#contracts/base/geometry';
import type { DockContentBounds, DockShortcutSurface } from '#contracts/capture/dock';
import { appWindows, isLiveWindow } from '../../app-state';

/** Window level of the dock. Above the overlays for selecting and drawing. */
export const DOCK_LEVEL = 'screen-saver';

/** State shared by the modules of the capture dock. */
export const dockState = {
  /** Id of the display that shows the dock, or null for the primary display. */
  displayId: null as number | null,
  /** Frame of the icons in the macOS Dock, in global points. Null while the Dock is hidden or isn't watched. */
  systemDockBounds: null as Rectangle | null,
  /** Area of the dock's window that the bar and its panels cover. The rest of the window is empty. */
  contentBounds: null as DockContentBounds | null,
  /** The view that the dock's page has last reported. */
  surface: 'mode-picker' as DockShortcutSurface,
  /** True while the dock can be clicked, and false while it is click-through. */
  isMouseInteractive: false,
  /** True while the dock is below an open dialog. */
  isLowered: false,
  /**
   * True while the dock must be clickable wherever the cursor is, because a menu or dialog extends beyond the dock's
   * usual area.
   */
  isHeldInteractive: false,
  /** True while the dock's page needs the keyboard, for its shortcuts or a dialog. */
  takesKeyboard: false,
  /** True while the application is active. Kept here, because Electron only reports changes. */
  isApplicationActive: false,
};

export const getDock = (): BrowserWindow | null => (isLiveWindow(appWindows.dock) ? appWindows.dock : null);

/** Returns the frame of the dock's content in global points, at the window's present position. */
export function getDockContentScreenRect(): Rectangle | null {
  const dock = getDock();
  const { contentBounds } = dockState;
  if (!dock || !contentBounds) return null;
  const { x, y, width, height } = dock.getBounds();
  return {
    x: x + contentBounds.left * width,
    y: y + contentBounds.top * height,
    width: contentBounds.width * width,
    height: contentBounds.height * height,
  };
}

/** Whether a point is in a rectangle, including its left and top edges but not the others. */
export const isInside = (point: { x: number; y: number }, rectangle: Rectangle, margin = 0): boolean =>
  point.x >= rectangle.x - margin &&
  point.x < rectangle.x + rectangle.width + margin &&
  point.y >= rectangle.y - margin &&
  point.y < rectangle.y + rectangle.height + margin;

/** Whether a click at this point goes to the dock instead of the window below. */
export function isClickOnDock(point: { x: number; y: number }): boolean {
  const dock = getDock();
  return dock !== null && dockState.isMouseInteractive && isInside(point, dock.getBounds());
}
