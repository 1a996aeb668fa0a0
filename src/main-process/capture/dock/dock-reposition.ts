import { screen } from 'electron';
import { setDockInteractiveHold } from './dock-mouse';
import { moveDockToDisplay } from './dock-placement';
import { dockState, getDock } from './dock-state';

const FOLLOW_INTERVAL_MS = 30;
/** Time limit for dragging the dock to another display, in case the page fails to report the end. */
const LONGEST_DRAG_MS = 15_000;

let timers: { follow: NodeJS.Timeout; limit: NodeJS.Timeout } | null = null;

function followCursor(): void {
  if (!getDock()) {
    stopDockReposition();
    return;
  }
  const display = screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
  if (display.id !== dockState.displayId) moveDockToDisplay(display);
}

/**
 * Moves the dock to the display under the cursor during a drag. The page can't do this, since the cursor leaves its
 * window.
 */
export function beginDockReposition(): void {
  stopDockReposition();
  if (!getDock()) return;
  setDockInteractiveHold(true);
  timers = {
    follow: setInterval(followCursor, FOLLOW_INTERVAL_MS),
    limit: setTimeout(stopDockReposition, LONGEST_DRAG_MS),
  };
}

export function stopDockReposition(): void {
  if (!timers) return;
  clearInterval(timers.follow);
  clearTimeout(timers.limit);
  timers = null;
  setDockInteractiveHold(false);
}
