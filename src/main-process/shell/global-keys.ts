import { globalShortcut } from 'electron';

const callbacks = new Map<string, () => void>();
let isSuspended = false;

/**
 * The keys that reach the application while another one is in front. Every other application goes without them, so a
 * quit gives them back, and takes them again if it is called off. The runtime's own `setSuspended` refuses keys that are
 * asked for meanwhile, and doesn't say what becomes of those that are given up.
 */
export const globalKeys = {
  /** False when the keys are taken, by this application or by another. */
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
