/*
 * Shows events in the developer tools of a window whose page is empty. Logging and closing wait
 * for the same promise, so events that arrive while the page loads appear once it is ready, and
 * closing comes after the entries logged before it.
 */
import { closeWindowWithDevToolsGrace, createHiddenExportWindow } from './hidden-export-window';

const EMPTY_PAGE = '<!doctype html><title>Export Telemetry</title><body style="background:transparent"></body>';

export interface TelemetryWindow {
  log(level: 'log' | 'warn' | 'error', name: string, payload: unknown): void;
  close(): void;
}

/** Opens an empty page for developers, whose console shows the native export helper's events as objects. */
export function openNativeHelperDebugWindow(jobId: string): TelemetryWindow {
  const window = createHiddenExportWindow();
  const page = window.webContents;
  const ready = window
    .loadURL(`data:text/html;charset=utf-8,${encodeURIComponent(EMPTY_PAGE)}`)
    .then(() => page.openDevTools({ mode: 'detach' }))
    .catch((error) => {
      console.error('[native-export-helper] Failed to open telemetry DevTools window:', error);
      if (!window.isDestroyed()) window.destroy();
    });
  return {
    log(level, name, payload) {
      // The page receives the values as a JSON array and spreads it into arguments, so quotes in a
      // payload can't break the script.
      const values = JSON.stringify([`[native-export-helper][${jobId}] ${name}`, payload ?? null]);
      ready.then(() => page.executeJavaScript(`console.${level}(...${values})`)).catch(() => {});
    },
    close: () => void ready.then(() => closeWindowWithDevToolsGrace(window)),
  };
}
