import type { DesktopWindow } from './desktop-records';

/** The windows that are to be seen, in the order in which they lie: the lowest first. */
export const shownWindows = (windows: readonly DesktopWindow[]): DesktopWindow[] =>
  windows.filter(({ isShown, isMinimized }) => isShown && !isMinimized).sort((one, other) => one.level - other.level);
