import type { KeyInput, Point, PointerInput } from '../desktop-records';
import { desktop, type WindowContent } from '../desktop-state';
import type { BrowserWindow } from './browser-window';

/** What the desktop can do with a window: everything that a person does to one. */
export function windowContent(window: BrowserWindow): WindowContent {
  const { view } = window.webContents;
  return {
    pointer: (input: PointerInput) => view.pointer(input),
    key: (input: KeyInput) => window.webContents.pressKey(input),
    dropFiles: async (paths: string[], at: Point) => {
      await window.webContents.announceFiles(paths);
      await view.dropFiles(paths, at);
    },
    takePicture: () => view.takePicture(),
    inspect: (command, params) => view.inspect(command, params),
    focus: () => {
      const isPanel = window.options.type === 'panel';
      if (!isPanel) desktop.patch('application', { isActive: true });
      window.focus();
    },
    close: () => window.close(),
    minimize: () => window.minimize(),
    zoom: () => (window.isMaximized() ? window.unmaximize() : window.maximize()),
    setBounds: (bounds) => window.setBounds(bounds),
  };
}
