import type { Rectangle } from '#contracts/base/geometry';
import type { DisplayArea } from '#contracts/capture/area-selection';
import type { Dock } from './dock-store';

/** How long after its last use the mode picker's choices begin with an area. */
const RECENT_AREA_MS = 180_000;

export const isUsableArea = (rect: Rectangle | null | undefined): rect is Rectangle =>
  rect != null && [rect.x, rect.y, rect.width, rect.height].every(Number.isFinite) && rect.width > 0 && rect.height > 0;

export const copyArea = ({ x, y, width, height }: Rectangle): Rectangle => ({ x, y, width, height });

const mayRemember = (dock: Dock) => dock.state.appPreferences?.preserveLatestAreaSelection !== false;

/** Keeps an area for the next time. Gives null if it isn't kept. */
export function rememberAreaRect(dock: Dock, rect: DisplayArea): DisplayArea | null {
  if (!mayRemember(dock)) {
    dock.fields.rememberedAreaRect = null;
    dock.fields.rememberedAreaUsedAt = null;
    return null;
  }
  if (!isUsableArea(rect)) return null;
  dock.fields.rememberedAreaRect = rect;
  return rect;
}

/** The area has just been recorded or captured. */
export function markAreaActionSucceeded(dock: Dock, rect: DisplayArea): void {
  if (rememberAreaRect(dock, rect)) dock.fields.rememberedAreaUsedAt = Date.now();
}

/** The last area, whatever its age. */
export const getRememberedAreaRect = (dock: Dock): DisplayArea | null =>
  mayRemember(dock) ? dock.fields.rememberedAreaRect : null;

/** The last area, if it has served a moment ago. */
export function getRecentAreaRect(dock: Dock): DisplayArea | null {
  const { rememberedAreaUsedAt } = dock.fields;
  const isRecent = rememberedAreaUsedAt !== null && Date.now() - rememberedAreaUsedAt <= RECENT_AREA_MS;
  return isRecent ? getRememberedAreaRect(dock) : null;
}
