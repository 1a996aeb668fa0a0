/**
 * Converts between display points and pixels of the captured X screen, which shows all displays side by side at one
 * pixel density.
 */
import type { Rectangle } from '../desktop/desktop-records';
import type { SystemDisplay, SystemState } from './system-state';

type Screen = Pick<SystemState, 'screen' | 'displays'>;

function around(displays: readonly SystemDisplay[]): Rectangle {
  const left = Math.min(...displays.map(({ bounds }) => bounds.x));
  const top = Math.min(...displays.map(({ bounds }) => bounds.y));
  const right = Math.max(...displays.map(({ bounds }) => bounds.x + bounds.width));
  const bottom = Math.max(...displays.map(({ bounds }) => bounds.y + bounds.height));
  return { x: left, y: top, width: right - left, height: bottom - top };
}

export const pixelsPerPoint = ({ screen, displays }: Screen) => screen.width / around(displays).width;

/** Converts an area to whole pixels of the X screen, at least one. Adjacent areas stay adjacent. */
export function toScreenPixels(system: Screen, area: Rectangle): Rectangle {
  const origin = around(system.displays);
  const density = pixelsPerPoint(system);
  const x = Math.round((area.x - origin.x) * density);
  const y = Math.round((area.y - origin.y) * density);
  return {
    x,
    y,
    width: Math.max(1, Math.round((area.x + area.width - origin.x) * density) - x),
    height: Math.max(1, Math.round((area.y + area.height - origin.y) * density) - y),
  };
}

export function toGlobalPoints(system: Screen, { x, y, width, height }: Rectangle): Rectangle {
  const origin = around(system.displays);
  const density = pixelsPerPoint(system);
  return { x: origin.x + x / density, y: origin.y + y / density, width: width / density, height: height / density };
}

export function overlap(one: Rectangle, other: Rectangle): number {
  const width = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x);
  const height = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y);
  return Math.max(0, width) * Math.max(0, height);
}

/** Returns the display that shows most of the area, or undefined. */
export function displayOf({ displays }: Screen, area: Rectangle): SystemDisplay | undefined {
  const [best] = [...displays].sort((one, other) => overlap(other.bounds, area) - overlap(one.bounds, area));
  return best && overlap(best.bounds, area) > 0 ? best : undefined;
}
