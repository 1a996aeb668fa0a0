/*
 * Brings shortcuts from two sources, accelerator texts and key presses, into one normal form, so
 * that they can be compared as plain strings. Both paths end in `inOrder`, which puts the sorted
 * modifiers before the keyboard code. On darwin, "CmdOrCtrl+Shift+=" becomes "meta+shift+Equal",
 * as does a press of Equal with meta and shift held.
 */
import type { KeyInput } from '../desktop-records';

const MODIFIERS: Record<string, 'meta' | 'control' | 'alt' | 'shift'> = {
  command: 'meta',
  cmd: 'meta',
  super: 'meta',
  meta: 'meta',
  control: 'control',
  ctrl: 'control',
  alt: 'alt',
  option: 'alt',
  altgr: 'alt',
  shift: 'shift',
};

/** The keyboard `code` of each key name in accelerators. */
const KEYS: Record<string, string> = {
  plus: 'Equal',
  space: 'Space',
  tab: 'Tab',
  capslock: 'CapsLock',
  backspace: 'Backspace',
  delete: 'Delete',
  insert: 'Insert',
  return: 'Enter',
  enter: 'Enter',
  up: 'ArrowUp',
  down: 'ArrowDown',
  left: 'ArrowLeft',
  right: 'ArrowRight',
  home: 'Home',
  end: 'End',
  pageup: 'PageUp',
  pagedown: 'PageDown',
  escape: 'Escape',
  esc: 'Escape',
  printscreen: 'PrintScreen',
  '-': 'Minus',
  '=': 'Equal',
  '[': 'BracketLeft',
  ']': 'BracketRight',
  ';': 'Semicolon',
  "'": 'Quote',
  '`': 'Backquote',
  '\\': 'Backslash',
  ',': 'Comma',
  '.': 'Period',
  '/': 'Slash',
};

function codeOf(key: string): string | null {
  if (/^[a-z]$/.test(key)) return `Key${key.toUpperCase()}`;
  if (/^\d$/.test(key)) return `Digit${key}`;
  if (/^f([1-9]|1\d|2[0-4])$/.test(key)) return key.toUpperCase();
  return KEYS[key] ?? null;
}

/**
 * Sorting makes the order of writing irrelevant: "Shift+Alt+4" and "Alt+Shift+4" both give
 * "alt+shift+Digit4".
 */
const inOrder = (modifiers: Set<string>, code: string) => [...[...modifiers].sort(), code].join('+');

/** Normalises an accelerator, so that equal shortcuts give equal texts. Null if it is invalid. */
export function parseAccelerator(accelerator: string): string | null {
  const names = accelerator.toLowerCase().split('+');
  // The last part must be the key and all parts before it modifiers, so "A+B" fails at "a". Since
  // "+" separates the parts, that key is written "plus".
  const code = codeOf(names.pop() ?? '');
  if (!code) return null;
  const modifiers = new Set<string>();
  for (const name of names) {
    const isCommand = name === 'cmdorctrl' || name === 'commandorcontrol';
    const modifier = isCommand ? (process.env.LUMAREK_PLATFORM === 'darwin' ? 'meta' : 'control') : MODIFIERS[name];
    if (!modifier) return null;
    modifiers.add(modifier);
  }
  return inOrder(modifiers, code);
}

/** Writes a key press as a normalised accelerator. */
export function pressedKeys({ code, modifiers = {} }: KeyInput): string {
  // Modifiers listed as false are dropped, so `control: false` equals leaving control out.
  const held = Object.entries(modifiers).flatMap(([name, isHeld]) => (isHeld ? [name] : []));
  return inOrder(new Set(held), code);
}
