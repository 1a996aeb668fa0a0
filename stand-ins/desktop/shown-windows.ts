import type { DesktopDialog, DesktopState, Rectangle } from './desktop-records';

/** The windows that are to be seen, in the order in which they lie: the lowest first. */
export const shownWindows = ({ windows, application }: Pick<DesktopState, 'windows' | 'application'>) =>
  windows
    .filter(({ isShown, isMinimized, isPanel }) => {
      // Only panels lie above another application's full screen.
      return isShown && !isMinimized && (isPanel || !application.isBehindFullScreen);
    })
    .sort((one, other) => one.level - other.level);

/** Where a dialog is centred: over its window, or else on the first display. */
export const placeOfDialog = (
  { windowId }: DesktopDialog,
  { windows, displays }: DesktopState,
): Rectangle | undefined =>
  windows.find(({ id, isShown }) => id === windowId && isShown)?.bounds ?? displays[0]?.workArea;
