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

/** The ids of the windows of which a person sees anything. */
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
 * On a Mac, "show" and "hide" tell when a window comes into sight and goes out of it, a moment later: not while others
 * cover it or the screen is locked, and not at all for one that is hidden and shown again at once.
 */
export function tellSight(): void {
  desktop.on('changed', (section) => {
    if (isDue || (section !== 'windows' && section !== 'power')) return;
    isDue = true;
    setImmediate(tellChanges);
  });
}
