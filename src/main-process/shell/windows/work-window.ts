import { type BrowserWindowConstructorOptions, screen } from 'electron';
import { appWindows, isLiveWindow } from '../../app-state';

/** What the large windows begin with in which a person works: they fill the display of the dock. */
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
