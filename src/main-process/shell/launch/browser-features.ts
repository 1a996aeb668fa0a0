import { app } from 'electron';

const FEATURES_OFF = [
  // Off, because media keys and headphones would start an editor's preview sound without its picture.
  'HardwareMediaKeyHandling',
  'MediaSessionService',
  // Off, because it would look for the characters of shortcuts on the keyboard layout, and French layouts have digits
  // behind Shift.
  'LayoutAwareGlobalHotkeys',
];

/**
 * Turns off the Chromium features in the list above. Call this once before the application is ready, since a second
 * call would replace the list.
 */
export const turnOffBrowserFeatures = (): void =>
  app.commandLine.appendSwitch('disable-features', FEATURES_OFF.join(','));
