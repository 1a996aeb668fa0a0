import { shell } from 'electron';

const PRIVACY = 'com.apple.preference.security?Privacy_';

const panes = {
  keyboard: 'com.apple.Keyboard-Settings.extension',
  screenRecording: `${PRIVACY}ScreenCapture`,
  accessibility: `${PRIVACY}Accessibility`,
  microphone: `${PRIVACY}Microphone`,
  camera: `${PRIVACY}Camera`,
  filesAndFolders: `${PRIVACY}FilesAndFolders`,
};

/** Opens the page of the system's settings for a permission or for keyboard shortcuts. */
export const openSystemSettings = (pane: keyof typeof panes): Promise<void> =>
  shell.openExternal(`x-apple.systempreferences:${panes[pane]}`);
