import type { BrowserWindow } from 'electron';
import type { AppPreferences } from '#contracts/application/preferences';

/** State of the main process that many modules read. Each field is written by a single owner. */
interface AppState {
  /** True for a development build, which runs unpackaged. */
  isDev: boolean;
  crashTestsEnabled: boolean;
  /** The present preferences. Only the preferences service replaces this object. */
  preferences: AppPreferences;
  isAppQuitting: boolean;
  /** True if the capture dock must activate the application once its panel is visible. */
  pendingDockActivationFocus: boolean;
  /** True once all steps of the start have run. */
  hasStarted: boolean;
  /**
   * True once the list of unsaved work has been read. Until then, no files are cleaned up, because that work may need
   * them.
   */
  areRecoveryLeasesKnown: boolean;
}

export const appState = {
  isDev: false,
  crashTestsEnabled: false,
  isAppQuitting: false,
  pendingDockActivationFocus: false,
  hasStarted: false,
  areRecoveryLeasesKnown: false,
} as AppState;

/** Windows that exist only once. A reference may be to a destroyed window. */
export interface AppWindows {
  dock: BrowserWindow | null;
  auth: BrowserWindow | null;
  permissions: BrowserWindow | null;
  recordingEditor: BrowserWindow | null;
  captureEditor: BrowserWindow | null;
  library: BrowserWindow | null;
  capturePreview: BrowserWindow | null;
  drawOverlay: BrowserWindow | null;
  areaOverlay: BrowserWindow | null;
  cameraPreview: BrowserWindow | null;
}

export const appWindows: AppWindows = {
  dock: null,
  auth: null,
  permissions: null,
  recordingEditor: null,
  captureEditor: null,
  library: null,
  capturePreview: null,
  drawOverlay: null,
  areaOverlay: null,
  cameraPreview: null,
};

export function isLiveWindow(window: BrowserWindow | null | undefined): window is BrowserWindow {
  return window != null && !window.isDestroyed();
}
