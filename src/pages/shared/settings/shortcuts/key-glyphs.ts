/**
 * Maps key names to display symbols; lookups are case-sensitive, and an unlisted name is shown in
 * capitals.
 */
const MODIFIER_KEY_GLYPHS = {
  Alt: '⌥',
  Option: '⌥',
  Shift: '⇧',
  Command: '⌘',
  Cmd: '⌘',
  CommandOrControl: '⌘',
  CmdOrCtrl: '⌘',
  Super: '⌘',
  Meta: '⌘',
  Control: '⌃',
  Ctrl: '⌃',
};

/**
 * "Plus" and "Minus" are spelled out because accelerators are split at each plus sign, so a
 * literal one would be lost.
 */
const NAMED_KEY_GLYPHS = {
  ArrowUp: '↑',
  Up: '↑',
  ArrowDown: '↓',
  Down: '↓',
  ArrowLeft: '←',
  Left: '←',
  ArrowRight: '→',
  Right: '→',
  Escape: 'esc',
  Esc: 'esc',
  Backspace: '⌫',
  Delete: '⌦',
  Space: 'space',
  Plus: '+',
  Minus: '-',
};

const glyphs = new Map(Object.entries({ ...NAMED_KEY_GLYPHS, ...MODIFIER_KEY_GLYPHS }));

/** Returns the symbols of a shortcut. "Command+Shift+z" results in ⌘, ⇧ and Z. */
export const acceleratorToKeyGlyphs = (accelerator: string): string[] =>
  accelerator
    .split('+')
    .map((key) => key.trim())
    .filter(Boolean)
    .map((key) => glyphs.get(key) ?? key.toUpperCase());
