import { globalShortcut } from 'electron';

const callbacks = new Map<string, () => void>();
let isSuspended = false;

/**
 * Shortcuts that work while another application is active. Other applications can't use these keys, so they are
 * released at a quit and registered again if it is cancelled. Electron's `setSuspended` isn't used: it rejects new
 * shortcuts while suspended, and its documentation doesn't say what happens to released ones.
 */
export const globalKeys = {
  /** Registers a shortcut. Returns false if the keys are already taken. */
  register(accelerator: string, callback: () => void): boolean {
    if (callbacks.has(accelerator)) return false;
    if (!isSuspended && !globalShortcut.register(accelerator, callback)) return false;
    callbacks.set(accelerator, callback);
    return true;
  },
  isRegistered: (accelerator: string) => callbacks.has(accelerator),
  unregister(accelerator: string): void {
    if (callbacks.delete(accelerator) && !isSuspended) globalShortcut.unregister(accelerator);
  },
  suspend(): void {
    isSuspended = true;
    globalShortcut.unregisterAll();
  },
  resume(): void {
    if (!isSuspended) return;
    isSuspended = false;
    for (const [accelerator, callback] of callbacks) {
      if (globalShortcut.register(accelerator, callback)) continue;
      callbacks.delete(accelerator);
      console.warn(`[shortcuts] ${accelerator} was taken by another application during the quit.`);
    }
  },
};
