import type { DockState } from './dock-state';
import type { Dock } from './dock-store';

/** The dialogs are still to come. An open one that nobody sees would keep the dock dimmed and in the way. */
export const hasModals: boolean = false;

/** Something lies over the bar that takes every click and key. */
export const isDialogOpen = (state: Readonly<DockState>): boolean =>
  state.settingsOpen || state.accountOpen || state.startErrorMessage !== null || state.recordingNotice !== null;

/** The settings begin with what needs attention. */
export function openSettings(dock: Dock, modalFromDockMenu: boolean): void {
  const settingsInitialCategory = dock.state.globalShortcutBlocked ? 'shortcuts' : 'general';
  if (hasModals) dock.update({ settingsOpen: true, modalFromDockMenu, settingsInitialCategory });
}

export function openAccount(dock: Dock, modalFromDockMenu: boolean): void {
  if (hasModals) dock.update({ accountOpen: true, modalFromDockMenu });
}
