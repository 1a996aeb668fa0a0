import type { DesktopDisplay } from '../desktop-records';

/** One screen that holds all displays, with the pixels that the sharpest of them has. */
export function sizeOfScreen(displays: readonly DesktopDisplay[]) {
  const pixelsPerPoint = Math.max(...displays.map(({ scaleFactor }) => scaleFactor));
  return {
    width: pixelsPerPoint * Math.max(...displays.map(({ bounds }) => bounds.x + bounds.width)),
    height: pixelsPerPoint * Math.max(...displays.map(({ bounds }) => bounds.y + bounds.height)),
    pixelsPerPoint,
  };
}
