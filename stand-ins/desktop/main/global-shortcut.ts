import type { GlobalShortcut } from 'electron';
import { desktop } from '../desktop-state';
import { parseAccelerator, pressedKeys } from './accelerator';

interface Shortcut {
  accelerator: string;
  callback: () => void;
}

const byKeys = new Map<string, Shortcut>();

function keysOf(accelerator: string): string {
  const keys = parseAccelerator(accelerator);
  if (!keys) throw new TypeError(`Error processing argument at index 0, conversion failure from ${accelerator}`);
  return keys;
}

const publish = () =>
  desktop.change(
    'shortcuts',
    [...byKeys.values()].map(({ accelerator }) => accelerator),
  );

type GlobalShortcutPart = Pick<GlobalShortcut, 'register' | 'isRegistered' | 'unregister' | 'unregisterAll'>;

export const globalShortcut = {
  /** Registers a shortcut. Returns false if this application or another one has already registered the keys. */
  register(accelerator: string, callback: () => void): boolean {
    const keys = keysOf(accelerator);
    const isTaken = desktop.state.shortcutsOfOthers.some((other) => parseAccelerator(other) === keys);
    if (isTaken || byKeys.has(keys)) return false;
    byKeys.set(keys, { accelerator, callback });
    publish();
    return true;
  },
  isRegistered: (accelerator: string) => byKeys.has(keysOf(accelerator)),
  unregister(accelerator: string): void {
    if (byKeys.delete(keysOf(accelerator))) publish();
  },
  unregisterAll(): void {
    byKeys.clear();
    publish();
  },
} satisfies GlobalShortcutPart;

function pressShortcut(keys: string): boolean {
  const shortcut = byKeys.get(keys);
  // Calls the shortcut's function in a separate task, so that an error in it counts as the application's.
  if (shortcut) setImmediate(shortcut.callback);
  return shortcut !== undefined;
}

/** Keys that were pressed as part of a shortcut. Their release isn't sent to a window, either. */
const heldShortcutKeys = new Set<string>();

desktop.takesShortcut = (input) => {
  if (input.type === 'up') return heldShortcutKeys.delete(input.code);
  const isShortcut = pressShortcut(pressedKeys(input));
  if (isShortcut) heldShortcutKeys.add(input.code);
  return isShortcut;
};

desktop.on('shortcutPressed', (accelerator) => {
  const keys = parseAccelerator(accelerator);
  if (!keys || !pressShortcut(keys)) console.error(`No global shortcut "${accelerator}" is registered.`);
});
