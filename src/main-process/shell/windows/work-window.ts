import { type BrowserWindowConstructorOptions, screen } from 'electron';
import { appWindows, isLiveWindow } from '../../app-state';

/** Returns the common options of the editors and the library. These windows fill the display on which the dock is. */
export function getWorkWindowOptions(): BrowserWindowConstructorOptions {
  const { dock } = appWindows;
  const display = isLiveWindow(dock) ? screen.getDisplayMatching(dock.getBounds()) : screen.getPrimaryDisplay();
  return {
    ...display.workArea,
    minWidth: 900,
    minHeight: 600,
    titleBarStyle: 'hiddenInset',
    trafficLightPosition: { x: 20, y: 25 },
  };
}
