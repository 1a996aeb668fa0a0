import type { PageView } from '../../chromium/page-view';
import type { KeyInput, Point, PointerInput, Rectangle } from '../../desktop-records';
import type { WindowContent } from '../../desktop-state';
import { displayOf } from '../screen';
import type { BrowserWindow } from './browser-window';

/**
 * Waits for the page to handle the input, or until it opens a dialog of its own, since its scripts then stop before
 * they confirm the input.
 */
function orDialog<Result>(view: PageView, handled: Promise<Result>, result: Result): Promise<Result> {
  let settle = () => {};
  const opened = new Promise<Result>((resolve) => {
    settle = () => resolve(result);
    view.once('dialogOpened', settle);
  });
  return Promise.race([handled, opened]).finally(() => view.off('dialogOpened', settle));
}

/**
 * Waits for the page to handle mouse input, unless it is hidden or another document replaces it. A hidden page would
 * handle the input only with its next frame, perhaps seconds later. Mouse input that arrives just as a navigation
 * starts is sometimes never confirmed by the browser.
 */
function orPageGone(window: BrowserWindow, view: PageView, handled: Promise<void>): Promise<void> {
  let settle = () => {};
  const gone = new Promise<void>((resolve) => {
    settle = resolve;
    view.once('navigated', settle);
    if (window.isVisible()) window.once('hide', settle);
    else resolve();
  });
  return Promise.race([handled, gone]).finally(() => {
    view.off('navigated', settle);
    window.off('hide', settle);
  });
}

/** Keeps a resized window above its minimum size, and its title bar below the menu bar, where it can be reached. */
function withinReach(window: BrowserWindow, asked: Rectangle): Rectangle {
  const before = window.getBounds();
  const [minWidth = 0, minHeight = 0] = window.getMinimumSize();
  const top = window.record.buttonsAt ? displayOf(asked).workArea.y : -Infinity;
  const [right, bottom] = [asked.x + asked.width, asked.y + asked.height];
  const bounds = { ...asked, y: Math.max(top, asked.y) };
  if (right === before.x + before.width) {
    bounds.x = Math.min(bounds.x, right - minWidth);
    bounds.width = right - bounds.x;
  }
  if (bottom === before.y + before.height) {
    bounds.y = Math.min(bounds.y, bottom - minHeight);
    bounds.height = bottom - bounds.y;
  }
  return bounds;
}

/** Creates the actions that a person can take with a window. */
export function windowContent(window: BrowserWindow): WindowContent {
  const { view } = window.webContents;
  return {
    pointer: (input: PointerInput) => orDialog(view, orPageGone(window, view, view.pointer(input)), undefined),
    key: (input: KeyInput) => orDialog(view, window.webContents.pressKey(input), true),
    dropFiles: async (paths: string[], at: Point) => {
      await window.webContents.announceFiles(paths);
      await view.dropFiles(paths, at);
    },
    takePicture: () => view.takePicture(),
    inspect: (command, params) => view.inspect(command, params),
    focus: () => {
      window.restore();
      window.focus();
    },
    close: () => window.close(),
    minimize: () => window.minimize(),
    zoom: () => (window.isMaximized() ? window.unmaximize() : window.maximize()),
    setBounds: (bounds) => window.setBounds(withinReach(window, bounds)),
  };
}
