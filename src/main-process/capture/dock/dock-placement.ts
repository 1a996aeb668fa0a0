import { type Display, type Rectangle, screen } from 'electron';
import { persistDockDisplayId } from '../../shell/preferences/preferences-service';
import { type BoundsWatcher, windowBounds } from '../desktop/window-bounds';
import { dockState, getDock } from './dock-state';
import { traceDock } from './dock-trace';

/** Distance between our dock's bar and the icons of a visible macOS Dock, in points. */
const DOCK_BOTTOM_OFFSET = 4;
/** Distance between our dock's bar and the display's edge if no macOS Dock is there, in points. */
const DOCK_HIDDEN_FALLBACK_OFFSET = 20;
/** Largest distance between a resting macOS Dock's icons and the display's edge, in points. */
const DOCK_LIVE_TRUST_MARGIN = 24;

export const getCurrentDockDisplay = (): Display =>
  screen.getAllDisplays().find(({ id }) => id === dockState.displayId) ?? screen.getPrimaryDisplay();

/**
 * Returns the upper edge of a macOS Dock at the bottom of this display, or null. The edge moves, because icons grow
 * under the cursor.
 */
function getSystemDockTop({ bounds }: Display): number | null {
  const icons = dockState.systemDockBounds;
  if (!icons || icons.width <= icons.height) return null;
  const centreX = icons.x + icons.width / 2;
  const centreY = icons.y + icons.height / 2;
  const isOnDisplay =
    centreX >= bounds.x &&
    centreX < bounds.x + bounds.width &&
    centreY >= bounds.y &&
    centreY < bounds.y + bounds.height;
  const gap = Math.abs(bounds.y + bounds.height - (icons.y + icons.height));
  return isOnDisplay && gap <= DOCK_LIVE_TRUST_MARGIN ? icons.y : null;
}

function getDockY(windowHeight: number, display: Display): number {
  const systemDockTop = getSystemDockTop(display);
  const displayBottom = display.bounds.y + display.bounds.height;
  const barBottom =
    systemDockTop === null ? displayBottom - DOCK_HIDDEN_FALLBACK_OFFSET : systemDockTop - DOCK_BOTTOM_OFFSET;
  const { contentBounds } = dockState;
  const contentEnd = contentBounds ? Math.min(1, Math.max(0.5, contentBounds.top + contentBounds.height)) : 1;
  return barBottom - windowHeight * contentEnd;
}

/**
 * Returns the dock's frame: bottom centre of the display, right above the macOS Dock. The window system needs whole
 * points.
 */
export function getDockBounds(
  { width, height }: { width: number; height: number },
  display = getCurrentDockDisplay(),
): Rectangle {
  const { workArea } = display;
  return {
    x: workArea.x + Math.round((workArea.width - width) / 2),
    y: Math.round(getDockY(height, display)),
    width: Math.round(width),
    height: Math.round(height),
  };
}

function positionDockOnDisplay(display: Display): void {
  const dock = getDock();
  dock?.setBounds(getDockBounds(dock.getBounds(), display), false);
}

/** Updates the dock's position before it is shown, so that it never flashes up below the macOS Dock. */
export function positionDockForReveal(): void {
  traceDock('position-for-reveal-before');
  positionDockOnDisplay(getCurrentDockDisplay());
  traceDock('position-for-reveal-after');
}

/** Keeps our dock's bar above the macOS Dock while the size of either changes. */
export function repositionDockForLiveGeometry(): void {
  const dock = getDock();
  if (!dock?.isVisible()) return;
  const bounds = dock.getBounds();
  const { y } = getDockBounds(bounds);
  if (y === bounds.y) return;
  traceDock('live-geometry-reposition-before', { y });
  dock.setBounds({ ...bounds, y }, false);
}

export function moveDockToDisplay(display: Display): void {
  dockState.displayId = display.id;
  positionDockOnDisplay(display);
  persistDockDisplayId();
}

export function handleDisplayRemoved({ id }: Display): void {
  if (dockState.displayId === id) {
    dockState.displayId = null;
    persistDockDisplayId();
  }
  handleDisplayChanged();
}

/** Moves the dock after a change of the displays. A bar outside the visible area couldn't end a recording. */
export const handleDisplayChanged = () => positionDockOnDisplay(getCurrentDockDisplay());

let watcher: BoundsWatcher | null = null;

/** Follows the size of the macOS Dock. Also runs while our dock is hidden, so that it reappears in the right place. */
export function startDockBoundsWatcher(): void {
  if (watcher) return;
  watcher = windowBounds.watchDockBounds((bounds) => {
    dockState.systemDockBounds = bounds;
    traceDock('system-dock-bounds-change');
    repositionDockForLiveGeometry();
  });
  traceDock('system-dock-bounds-watcher-started', { isAvailable: watcher !== null });
}

export function stopDockBoundsWatcher(): void {
  watcher?.kill();
  watcher = null;
  dockState.systemDockBounds = null;
  traceDock('system-dock-bounds-watcher-stopped');
}
