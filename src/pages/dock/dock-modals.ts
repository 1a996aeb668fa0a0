import type { DockState } from './dock-state';
import type { Dock } from './dock-store';

/**
 * What is only told of a recording that goes on stands above its bar. A dialog would keep the person from stopping it,
 * and take the keyboard from the application that is recorded.
 */
export const isNoticeAboveBar = ({ view, recordingNotice }: Readonly<DockState>): boolean =>
  view === 'recording' && recordingNotice !== null && !recordingNotice.actions;

/** Something lies over the bar that takes every click and key. */
export const isDialogOpen = (state: Readonly<DockState>): boolean =>
  state.settingsOpen ||
  state.accountOpen ||
  state.failure !== null ||
  (state.recordingNotice !== null && !isNoticeAboveBar(state));

/** The changes that close the settings and the account. */
export const modalsClosed = { settingsOpen: false, accountOpen: false, modalFromDockMenu: false } as const;

/** The settings begin with what needs attention. */
export function openSettings(dock: Dock, modalFromDockMenu: boolean): void {
  const settingsInitialCategory = dock.state.globalShortcutBlocked ? 'shortcuts' : 'general';
  dock.update({ settingsOpen: true, accountOpen: false, modalFromDockMenu, settingsInitialCategory });
}

export function openAccount(dock: Dock, modalFromDockMenu: boolean): void {
  dock.update({ accountOpen: true, settingsOpen: false, modalFromDockMenu });
}
