import type { DesktopDisplay } from '../desktop-records';

/** The size of one screen that holds all displays. */
export const sizeOfScreen = (displays: readonly DesktopDisplay[]) => ({
  width: Math.max(...displays.map(({ bounds }) => bounds.x + bounds.width)),
  height: Math.max(...displays.map(({ bounds }) => bounds.y + bounds.height)),
});
