import type { BrowserWindow } from 'electron';
import type { AppPreferences } from '#contracts/application/preferences';

/** Live state of the main process that many services read. Each field has one owner that writes it. */
interface AppState {
  /** The program runs unpackaged. */
  isDev: boolean;
  crashTestsEnabled: boolean;
  /** The one current preferences record; written by the preferences service alone. */
  preferences: AppPreferences;
  isAppQuitting: boolean;
  /** An activation that the capture dock completes with an application focus once its panel is shown. */
  pendingDockActivationFocus: boolean;
  /** Every step of the start has run. */
  hasStarted: boolean;
  /** Without them a sweep could delete what a recovery session needs, so none runs. */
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

/** The windows of which only one exists at a time. A reference may hold a destroyed window: see `isLiveWindow`. */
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
