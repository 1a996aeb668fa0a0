import { app } from 'electron';

const FEATURES_OFF = [
  // The play key and earphones would start the sound of an editor's preview without its picture.
  'HardwareMediaKeyHandling',
  'MediaSessionService',
  // It looks for a shortcut's character on the keyboard's layout. French ones have the digits behind Shift.
  'LayoutAwareGlobalHotkeys',
];

/** To be called once, before the platform is ready: a second list would replace the first. */
export const turnOffBrowserFeatures = (): void =>
  app.commandLine.appendSwitch('disable-features', FEATURES_OFF.join(','));
