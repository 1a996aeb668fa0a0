/*
 * Finds the change that stands for a person's visit to a settings pane. The caller gets a label to
 * show and a function that makes the change over its connection.
 */
import type { DesktopConnection } from '../desktop-connection';

interface SettingsChange {
  label: string;
  make: (connection: DesktopConnection) => Promise<unknown>;
}

const allow = (name: string, permission: object): SettingsChange => ({
  label: `Allow ${name}`,
  make: (connection) => connection.call('patch', 'permissions', permission),
});

/** Changes that a person would make in a pane of the system's settings, by the end of the pane's address. */
const CHANGES: Record<string, SettingsChange> = {
  'Keyboard-Settings.extension': {
    label: 'Turn off the Screenshot shortcuts',
    make: (connection) => connection.call('turnOffScreenshotShortcuts'),
  },
  Privacy_ScreenCapture: allow('Screen Recording', { screen: 'granted' }),
  Privacy_Accessibility: allow('Accessibility', { accessibility: true }),
  Privacy_Microphone: allow('the microphone', { microphone: 'granted' }),
  Privacy_Camera: allow('the camera', { camera: 'granted' }),
};

/**
 * Ignores whatever stands between the scheme and the pane's name: an address ending in
 * `?Privacy_Camera` yields "Allow the camera". An unknown pane yields undefined.
 */
export const settingsChangeAt = (address: string): SettingsChange | undefined =>
  Object.entries(CHANGES).find(
    ([end]) => address.startsWith('x-apple.systempreferences:') && address.endsWith(end),
  )?.[1];
