import { APP_ZOOM_FACTOR, type DisplayRectangle } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { AREA_SELECTION_MIN_SIZE, toDisplayRect, toOverlayRect } from '../area-geometry';
import type { AreaOverlay, CoordinateName } from '../area-overlay-store';

interface Limits {
  min: number;
  max: number;
}

/** Returns the allowed range of each coordinate, in points of the display. */
export function limitsOf(overlay: AreaOverlay, area: DisplayRectangle): Record<CoordinateName, Limits> {
  const { display } = overlay.state;
  const min = AREA_SELECTION_MIN_SIZE * APP_ZOOM_FACTOR;
  return {
    x: { min: 0, max: display.width - area.width },
    y: { min: 0, max: display.height - area.height },
    width: { min, max: display.width - area.x },
    height: { min, max: display.height - area.y },
  };
}

/** Applies a typed coordinate. Ignores text that doesn't start with a number. */
function applyCoordinate(overlay: AreaOverlay, name: CoordinateName, text: string): void {
  const value = Number.parseInt(text, 10);
  const { selection } = overlay.state;
  if (Number.isNaN(value) || !selection) return;
  const area = toDisplayRect(selection);
  const { min, max } = limitsOf(overlay, area)[name];
  overlay.commit(toOverlayRect({ ...area, [name]: clamp(value, min, max) }));
}

export function typeCoordinate(overlay: AreaOverlay, name: CoordinateName, text: string): void {
  overlay.update({ typed: { name, text } });
  applyCoordinate(overlay, name, text);
}

/** Applies the typed text when a field loses the focus. */
export function leaveCoordinate(overlay: AreaOverlay, name: CoordinateName): void {
  const { typed } = overlay.state;
  if (typed?.name !== name) return;
  overlay.update({ typed: null });
  applyCoordinate(overlay, name, typed.text);
}
