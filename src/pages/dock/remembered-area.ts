import type { Rectangle } from '#contracts/base/geometry';
import type { DisplayArea } from '#contracts/capture/area-selection';
import type { Dock } from './dock-store';

/** Time in milliseconds after its last use in which an area is selected again by default. */
const RECENT_AREA_MS = 180_000;

export const isUsableArea = (rect: Rectangle | null | undefined): rect is Rectangle =>
  rect != null && [rect.x, rect.y, rect.width, rect.height].every(Number.isFinite) && rect.width > 0 && rect.height > 0;

export const copyArea = ({ x, y, width, height }: Rectangle): Rectangle => ({ x, y, width, height });

const mayRemember = (dock: Dock) => dock.state.appPreferences?.preserveLatestAreaSelection !== false;

/**
 * Remembers an area for the next recording or screenshot. Returns null if the area is invalid or the user has turned
 * this off in the settings.
 */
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

/** Remembers an area and the time of its use. */
export function markAreaActionSucceeded(dock: Dock, rect: DisplayArea): void {
  if (rememberAreaRect(dock, rect)) dock.fields.rememberedAreaUsedAt = Date.now();
}

/** Returns the last selected area, regardless of its age. */
export const getRememberedAreaRect = (dock: Dock): DisplayArea | null =>
  mayRemember(dock) ? dock.fields.rememberedAreaRect : null;

/** Returns the last selected area if it was used recently. */
export function getRecentAreaRect(dock: Dock): DisplayArea | null {
  const { rememberedAreaUsedAt } = dock.fields;
  const isRecent = rememberedAreaUsedAt !== null && Date.now() - rememberedAreaUsedAt <= RECENT_AREA_MS;
  return isRecent ? getRememberedAreaRect(dock) : null;
}
