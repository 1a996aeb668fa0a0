import type { DesktopDialog, DesktopState, Rectangle } from './desktop-records';

/** Returns the visible windows, the lowest first. */
export const shownWindows = ({ windows, application }: Pick<DesktopState, 'windows' | 'application'>) =>
  windows
    .filter(({ isShown, isMinimized, isPanel }) => {
      // Only panels are visible above another application's full screen.
      return isShown && !isMinimized && (isPanel || !application.isBehindFullScreen);
    })
    .sort((one, other) => one.level - other.level);

/** Returns the rectangle on which a dialog is centred: its window, or else the first display. */
export const placeOfDialog = (
  { windowId }: DesktopDialog,
  { windows, displays }: DesktopState,
): Rectangle | undefined =>
  windows.find(({ id, isShown }) => id === windowId && isShown)?.bounds ?? displays[0]?.workArea;
