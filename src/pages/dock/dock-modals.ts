import type { Dock } from './dock-store';

/** The settings begin with what needs attention. */
export function openSettings(dock: Dock, modalFromDockMenu: boolean): void {
  const settingsInitialCategory = dock.state.globalShortcutBlocked ? 'shortcuts' : 'general';
  dock.update({ settingsOpen: true, modalFromDockMenu, settingsInitialCategory });
}

export const openAccount = (dock: Dock, modalFromDockMenu: boolean): void =>
  dock.update({ accountOpen: true, modalFromDockMenu });
