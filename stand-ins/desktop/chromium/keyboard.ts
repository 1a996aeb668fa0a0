/*
 * Translates a key input into the protocol's key event. The numeric key code comes from the tables
 * or from a character, and the held modifiers decide whether the key writes text, triggers an
 * editing command or does neither.
 */
import type { Protocol } from 'devtools-protocol';
import type { KeyInput, Modifiers } from '../desktop-records';

const KEY_CODES: Record<string, number> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Shift: 16,
  Control: 17,
  Alt: 18,
  CapsLock: 20,
  Escape: 27,
  ' ': 32,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Insert: 45,
  Delete: 46,
  Meta: 91,
};

/** Punctuation characters by the `code` of their key. */
const MARK_CODES: Record<string, number> = {
  Semicolon: 186,
  Equal: 187,
  Comma: 188,
  Minus: 189,
  Period: 190,
  Slash: 191,
  Backquote: 192,
  BracketLeft: 219,
  Backslash: 220,
  BracketRight: 221,
  Quote: 222,
};

/** Chromium's editing commands for Command shortcuts. On Linux, the browser itself expects Control. */
const EDITING_COMMANDS: Record<string, string> = {
  a: 'selectAll',
  c: 'copy',
  x: 'cut',
  ArrowLeft: 'moveToBeginningOfLine',
  ArrowRight: 'moveToEndOfLine',
  ArrowUp: 'moveToBeginningOfDocument',
  ArrowDown: 'moveToEndOfDocument',
  Backspace: 'deleteToBeginningOfLine',
};

/**
 * Control with Shift gives 2 | 8 = 10.
 */
export function modifierBits({ alt, control, meta, shift }: Modifiers = {}): number {
  return (alt ? 1 : 0) | (control ? 2 : 0) | (meta ? 4 : 0) | (shift ? 8 : 0);
}

function keyCodeOf({ key, code }: KeyInput): number {
  const functionKey = key.match(/^F(\d+)$/)?.[1];
  // F1 becomes 112 and F12 becomes 123.
  if (functionKey) return 111 + Number(functionKey);
  // Prefers the physical key, so that Shift with `Digit1` gives 49, the code of "1", although
  // `key` is "!". Without such a `code`, "a" is raised to "A", which gives 65.
  const letter = code.match(/^(?:Key|Digit)(.)$/)?.[1] ?? key.match(/^[a-z\d]$/i)?.[0].toUpperCase();
  return KEY_CODES[key] ?? letter?.charCodeAt(0) ?? MARK_CODES[code] ?? 0;
}

export function toKeyEvent(input: KeyInput): Protocol.Input.DispatchKeyEventRequest {
  const { type, key, code, isRepeat = false, modifiers = {} } = input;
  // Spreading counts a character outside the basic plane as one, while its `length` is 2.
  const writesText = !modifiers.control && !modifiers.meta && ([...key].length === 1 || key === 'Enter');
  const text = writesText ? (key === 'Enter' ? '\r' : key) : undefined;
  // Shift takes the command from single characters, but not from named keys such as the arrows.
  const hasCommand = modifiers.meta && !(modifiers.shift && key.length === 1);
  const command = hasCommand && EDITING_COMMANDS[key];
  const event = {
    key,
    code,
    autoRepeat: isRepeat,
    modifiers: modifierBits(modifiers),
    windowsVirtualKeyCode: keyCodeOf(input),
  };
  if (type === 'up') return { type: 'keyUp', ...event };
  // A command implies Meta, which rules out text, so each key press with a command leaves here.
  if (text === undefined) return { type: 'rawKeyDown', ...event, ...(command && { commands: [command] }) };
  return { type: 'keyDown', ...event, text };
}
