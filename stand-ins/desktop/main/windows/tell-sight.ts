import type { DesktopWindow } from '../../desktop-records';
import { desktop } from '../../desktop-state';
import { shownWindows } from '../../shown-windows';
import { openWindows } from '../lifecycle';
import type { BrowserWindow } from './browser-window';

const seen = new WeakSet<BrowserWindow>();
let isDue = false;

const isOpaque = ({ color, opacity }: DesktopWindow) => opacity === 1 && color.endsWith('/ 1)');

const covers = ({ bounds: upper }: DesktopWindow, { bounds: lower }: DesktopWindow) =>
  upper.x <= lower.x &&
  upper.y <= lower.y &&
  upper.x + upper.width >= lower.x + lower.width &&
  upper.y + upper.height >= lower.y + lower.height;

/** Ids of the windows that are at least partly visible to a person. */
function windowsInSight(): Set<number> {
  if (desktop.state.power.isScreenLocked) return new Set();
  const shown = shownWindows(desktop.state);
  const isInSight = (window: DesktopWindow, index: number) =>
    window.opacity > 0 && !shown.slice(index + 1).some((upper) => isOpaque(upper) && covers(upper, window));
  return new Set(shown.filter(isInSight).map(({ id }) => id));
}

function tellChanges(): void {
  isDue = false;
  const inSight = windowsInSight();
  for (const window of [...openWindows]) {
    const isSeen = inSight.has(window.id);
    if (window.isDestroyed() || isSeen === seen.has(window)) continue;
    if (isSeen) seen.add(window);
    else seen.delete(window);
    window.emit(isSeen ? 'show' : 'hide');
  }
}

/**
 * Emits "show" and "hide" as macOS does: a moment after a window has become visible or invisible, which includes being
 * covered and a locked screen. A window that is hidden and shown at once emits neither.
 */
export function tellSight(): void {
  desktop.on('changed', (section) => {
    if (isDue || (section !== 'windows' && section !== 'power')) return;
    isDue = true;
    setImmediate(tellChanges);
  });
}
