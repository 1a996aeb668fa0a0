import { app, type BrowserWindow } from 'electron';

/** A launch may open no window that can be drawn. */
const LIMIT_MS = 10_000;

let tellSeen = () => {};

/**
 * Resolves once the user can see the first window. Work that no window needs begins here: other windows and programs
 * would take the processor from the page that the user waits for.
 */
export const firstWindowSeen = new Promise<void>((resolve) => {
  tellSeen = resolve;
});

/** To be called before any window opens. */
export function followFirstWindow(): void {
  app.once('browser-window-created', (_event, window: BrowserWindow) => {
    // Whoever opened the window shows it at the same event.
    window.once('ready-to-show', () => setImmediate(tellSeen));
  });
  setTimeout(tellSeen, LIMIT_MS).unref();
}
