import { app, type BrowserWindow } from 'electron';

/** Time limit for waiting for the first window, since a launch may open none. */
const LIMIT_MS = 10_000;

let markSeen = () => {};

/**
 * Resolves when the first window is visible. Other work waits for this, because it would slow down the page that the
 * user is waiting for.
 */
export const firstWindowSeen = new Promise<void>((resolve) => {
  markSeen = resolve;
});

/** Starts waiting for the first window. Call this before any window opens. */
export function followFirstWindow(): void {
  app.once('browser-window-created', (_event, window: BrowserWindow) => {
    // Waits for the next tick, because another listener of "ready-to-show" shows the window.
    window.once('ready-to-show', () => setImmediate(markSeen));
  });
  setTimeout(markSeen, LIMIT_MS).unref();
}
