import type { DesktopDisplay } from '../desktop-records';

/** The size of one screen that holds all displays, at the highest pixel density among them. */
export function sizeOfScreen(displays: readonly DesktopDisplay[]) {
  const pixelsPerPoint = Math.max(...displays.map(({ scaleFactor }) => scaleFactor));
  return {
    width: pixelsPerPoint * Math.max(...displays.map(({ bounds }) => bounds.x + bounds.width)),
    height: pixelsPerPoint * Math.max(...displays.map(({ bounds }) => bounds.y + bounds.height)),
    pixelsPerPoint,
  };
}
