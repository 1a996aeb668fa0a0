import type { BrowserWindow } from 'electron';
import type { Rectangle } from '#contracts/base/geometry';
import type { DockContentBounds, DockShortcutSurface } from '#contracts/capture/dock';
import { appWindows, isLiveWindow } from '../../app-state';

/** Above the overlays on which a person selects and draws. */
export const DOCK_LEVEL = 'screen-saver';

/** What the files of the capture dock share. */
export const dockState = {
  /** The display that the dock lives on; null is the primary display. */
  displayId: null as number | null,
  /** The icons of the system's own Dock, in global points; null while it is hidden or nobody watches it. */
  systemDockBounds: null as Rectangle | null,
  /** The bar with the panels on it, as the page last reported it. The rest of the window is empty. */
  contentBounds: null as DockContentBounds | null,
  /** The view that the page last reported. */
  surface: 'mode-picker' as DockShortcutSurface,
  /** The window takes the mouse; otherwise it is click-through. */
  isMouseInteractive: false,
  /** An open dialog lies above it. */
  isLowered: false,
  /** It takes the mouse wherever the cursor is: a menu or a dialog reaches beyond the reported content. */
  isHeldInteractive: false,
  /** The page takes keys, for its shortcuts or a dialog. */
  takesKeyboard: false,
  /** The runtime tells only of changes, so they are kept here. */
  isApplicationActive: false,
};

export const getDock = (): BrowserWindow | null => (isLiveWindow(appWindows.dock) ? appWindows.dock : null);

/** The dock's content in global points, wherever the window is now. */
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

/** The left and top edges belong to the rectangle, the others don't. */
export const isInside = (point: { x: number; y: number }, rectangle: Rectangle, margin = 0): boolean =>
  point.x >= rectangle.x - margin &&
  point.x < rectangle.x + rectangle.width + margin &&
  point.y >= rectangle.y - margin &&
  point.y < rectangle.y + rectangle.height + margin;

/** Whether a press of the mouse goes to the dock rather than to what lies below it. */
export function takesPressAt(point: { x: number; y: number }): boolean {
  const dock = getDock();
  return dock !== null && dockState.isMouseInteractive && isInside(point, dock.getBounds());
}
