/** What lies above what in a window. Layers of the same number never meet. */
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
  /** A menu shows above the panel or dialog that its button stands in. */
  libraryMenu: 10_003,
  settings: 20_000,
  /** A window can be asked to close while anything is open in it, and signing out does so from the account dialog. */
  unsavedChanges: 25_000,
  tooltip: 30_000,
} as const;
