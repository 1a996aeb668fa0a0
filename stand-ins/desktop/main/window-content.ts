import type { PageView } from '../chromium/page-view';
import type { KeyInput, Point, PointerInput } from '../desktop-records';
import { desktop, type WindowContent } from '../desktop-state';
import type { BrowserWindow } from './browser-window';

/** A page stands still while a dialog of its own scripts is open: it has handled the input that led there. */
function orDialog<Result>(view: PageView, handled: Promise<Result>, result: Result): Promise<Result> {
  let settle = () => {};
  const opened = new Promise<Result>((resolve) => {
    settle = () => resolve(result);
    view.once('dialogOpened', settle);
  });
  return Promise.race([handled, opened]).finally(() => view.off('dialogOpened', settle));
}

/** What the desktop can do with a window: everything that a person does to one. */
export function windowContent(window: BrowserWindow): WindowContent {
  const { view } = window.webContents;
  return {
    pointer: (input: PointerInput) => orDialog(view, view.pointer(input), undefined),
    key: (input: KeyInput) => orDialog(view, window.webContents.pressKey(input), true),
    dropFiles: async (paths: string[], at: Point) => {
      await window.webContents.announceFiles(paths);
      await view.dropFiles(paths, at);
    },
    takePicture: () => view.takePicture(),
    inspect: (command, params) => view.inspect(command, params),
    focus: () => {
      const isPanel = window.options.type === 'panel';
      if (!isPanel) desktop.patch('application', { isActive: true });
      window.restore();
      window.focus();
    },
    close: () => window.close(),
    minimize: () => window.minimize(),
    zoom: () => (window.isMaximized() ? window.unmaximize() : window.maximize()),
    setBounds: (bounds) => window.setBounds(bounds),
  };
}
