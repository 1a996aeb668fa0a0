/** Stacking order (`z-index`) of everything in a window. Elements with the same number never overlap. */
export const stacking = {
  dockTooltip: 20,
  topBar: 60,
  appMenu: 180,
  sideModal: 1000,
  exportProgress: 1100,
  exportSuccess: 1200,
  autoSaveQuestion: 1250,
  exportError: 1280,
  editorError: 1300,
  recordingError: 2000,
  picker: 10_001,
  dialogOverPicker: 10_002,
  /** Above panels and dialogs, since a menu's button can be in one. */
  libraryMenu: 10_003,
  settings: 20_000,
  /**
   * Above everything, because the window can be asked to close at any time. Signing out even asks from the account
   * dialog.
   */
  unsavedChanges: 25_000,
  tooltip: 30_000,
} as const;
