import type { DockState } from './dock-state';
import type { Dock } from './dock-store';

/**
 * Whether a notice is shown as a banner above the recording bar. A dialog would block "Stop" and take the focus from
 * the recorded application.
 */
export const isNoticeAboveBar = ({ view, recordingNotice }: Readonly<DockState>): boolean =>
  view === 'recording' && recordingNotice !== null && !recordingNotice.actions;

/** Whether a dialog in front of the bar blocks all clicks and keys. */
export const isDialogOpen = (state: Readonly<DockState>): boolean =>
  state.settingsOpen ||
  state.accountOpen ||
  state.failure !== null ||
  (state.recordingNotice !== null && !isNoticeAboveBar(state));

/** State changes that close the settings and account dialogs. */
export const modalsClosed = { settingsOpen: false, accountOpen: false, modalFromDockMenu: false } as const;

/** Opens the settings, on the shortcuts page if there is a conflict. */
export function openSettings(dock: Dock, modalFromDockMenu: boolean): void {
  const settingsInitialCategory = dock.state.globalShortcutBlocked ? 'shortcuts' : 'general';
  dock.update({ settingsOpen: true, accountOpen: false, modalFromDockMenu, settingsInitialCategory });
}

export function openAccount(dock: Dock, modalFromDockMenu: boolean): void {
  dock.update({ accountOpen: true, settingsOpen: false, modalFromDockMenu });
}
