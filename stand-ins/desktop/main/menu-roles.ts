/*
 * Describes the menu roles as a table of labels, shortcuts, submenus and actions, and looks them
 * up and carries them out by name. An action gets the window that has the focus when it is called,
 * or null. Submenus only name further roles, so their entries have no label or action of their
 * own.
 */
import type { MenuItemConstructorOptions } from 'electron';
import { app } from './app';
import { dialog } from './dialog';
import type { BrowserWindow } from './windows/browser-window';
import { focusedWindow } from './windows/window-focus';

interface Role {
  /**
   * A function where the text contains the application's name, so that the name is read when the
   * label is needed and not when the table is built.
   */
  label: string | (() => string);
  accelerator?: string;
  submenu?: MenuItemConstructorOptions[];
  /** True for a menu item that the simulated desktop doesn't support and shows disabled. */
  isMissing?: true;
  /**
   * Gets null when no window has the focus; actions that need a window then do nothing.
   */
  act?: (window: BrowserWindow | null) => void;
}

const inName = (verb: string) => () => `${verb} ${app.name}`;
const item = (role: string) => ({ role }) as MenuItemConstructorOptions;
const separator: MenuItemConstructorOptions = { type: 'separator' };

const editing = (label: string, accelerator: string): Role => ({
  label,
  accelerator,
  // The label doubles as the editing command, so rewording or translating a label would also
  // change what `edit` receives.
  act: (window) => window?.webContents.edit(label),
});

/** The platform's menu items by role, in lower case. */
const ROLES: Record<string, Role> = {
  about: { label: inName('About'), act: showAbout },
  services: { label: 'Services', submenu: [], isMissing: true },
  hide: { label: inName('Hide'), accelerator: 'Command+H', act: () => app.hide() },
  hideothers: { label: 'Hide Others', accelerator: 'Command+Alt+H', isMissing: true },
  unhide: { label: 'Show All', act: () => app.show() },
  quit: { label: inName('Quit'), accelerator: 'CmdOrCtrl+Q', act: () => app.quit() },
  undo: editing('Undo', 'CmdOrCtrl+Z'),
  redo: editing('Redo', 'Shift+CmdOrCtrl+Z'),
  cut: editing('Cut', 'CmdOrCtrl+X'),
  copy: editing('Copy', 'CmdOrCtrl+C'),
  paste: { label: 'Paste', accelerator: 'CmdOrCtrl+V', act: (window) => void window?.webContents.paste() },
  pasteandmatchstyle: { label: 'Paste and Match Style', accelerator: 'Command+Alt+Shift+V', isMissing: true },
  delete: { label: 'Delete', act: (window) => window?.webContents.delete() },
  selectall: editing('Select All', 'CmdOrCtrl+A'),
  showsubstitutions: { label: 'Show Substitutions', isMissing: true },
  togglesmartquotes: { label: 'Smart Quotes', isMissing: true },
  togglesmartdashes: { label: 'Smart Dashes', isMissing: true },
  toggletextreplacement: { label: 'Text Replacement', isMissing: true },
  startspeaking: { label: 'Start Speaking', isMissing: true },
  stopspeaking: { label: 'Stop Speaking', isMissing: true },
  reload: { label: 'Reload', accelerator: 'CmdOrCtrl+R', act: (window) => window?.reload() },
  forcereload: {
    label: 'Force Reload',
    accelerator: 'Shift+CmdOrCtrl+R',
    act: (window) => window?.webContents.reloadIgnoringCache(),
  },
  toggledevtools: { label: 'Toggle Developer Tools', accelerator: 'Alt+Command+I', isMissing: true },
  togglefullscreen: {
    label: 'Toggle Full Screen',
    accelerator: 'Control+Command+F',
    // Switches to the opposite of the window's current state, so one item both enters and leaves
    // full screen.
    act: (window) => window?.setFullScreen(!window.isFullScreen()),
  },
  minimize: { label: 'Minimize', accelerator: 'CmdOrCtrl+M', act: (window) => window?.minimize() },
  zoom: { label: 'Zoom', act: zoom },
  front: { label: 'Bring All to Front', act: () => app.show() },
  close: { label: 'Close Window', accelerator: 'CmdOrCtrl+W', act: (window) => window?.close() },
  appmenu: {
    // In the list below, an empty string stands for a separator. Names like "hideOthers" may keep
    // their capitals, because the lookup ignores them.
    label: () => app.name,
    submenu: ['about', '', 'services', '', 'hide', 'hideOthers', 'unhide', '', 'quit'].map((role) =>
      role ? item(role) : separator,
    ),
  },
  filemenu: { label: 'File', submenu: [item('close')] },
  editmenu: {
    label: 'Edit',
    submenu: ['undo', 'redo', '', 'cut', 'copy', 'paste', 'delete', 'selectall'].map((role) =>
      role ? item(role) : separator,
    ),
  },
  windowmenu: { label: 'Window', submenu: [item('minimize'), item('zoom'), separator, item('front')] },
};

function showAbout(): void {
  // Not awaited, so the menu action returns while the dialog is still open.
  void dialog.showMessageBox({ type: 'info', message: app.name, detail: `Version ${app.getVersion()}` });
}

function zoom(window: BrowserWindow | null): void {
  // Without a window the condition is undefined, and the other branch does nothing either.
  if (window?.isMaximized()) window.unmaximize();
  else window?.maximize();
}

export function roleOf(name: string): Role {
  // "toggleDevTools" finds the entry `toggledevtools`, so a key with capitals in the table could
  // never be found.
  const role = ROLES[name.toLowerCase()];
  if (!role) throw new Error(`The menu role "${name}" is not known here.`);
  return role;
}

/**
 * An unknown role throws, while a known one without an action, such as "services", is silently
 * ignored.
 */
export const actInRole = (name: string) => roleOf(name).act?.(focusedWindow());
