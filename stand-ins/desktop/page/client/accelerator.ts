/**
 * Turns a shortcut written as text into the symbols that a menu shows. The last part is the key
 * and the parts before it are modifiers; both are looked up in lower case, and the modifiers are
 * then put into one fixed order.
 */
const SYMBOLS: Record<string, string> = {
  control: '⌃',
  ctrl: '⌃',
  alt: '⌥',
  option: '⌥',
  shift: '⇧',
  command: '⌘',
  cmd: '⌘',
  commandorcontrol: '⌘',
  cmdorctrl: '⌘',
  meta: '⌘',
  super: '⌘',
};
const MODIFIER_ORDER = '⌃⌥⇧⌘';
const KEYS: Record<string, string> = {
  backspace: '⌫',
  delete: '⌦',
  down: '↓',
  enter: '↩',
  escape: 'esc',
  left: '←',
  plus: '+',
  return: '↩',
  right: '→',
  space: 'Space',
  tab: '⇥',
  up: '↑',
};

/** Formats a shortcut as menus show it: "CmdOrCtrl+Shift+L" becomes "⇧⌘L". */
export function acceleratorLabel(accelerator: string): string {
  const parts = accelerator.split('+').map((part) => part.trim());
  const key = parts.pop() ?? '';
  const modifiers = parts.map((part) => SYMBOLS[part.toLowerCase()] ?? '');
  // For "Cmd+Alt+S" the positions are 3 and 1, so the result is "⌥⌘S". A modifier missing from the
  // table is an empty string and leaves no trace in the label.
  modifiers.sort((one, other) => MODIFIER_ORDER.indexOf(one) - MODIFIER_ORDER.indexOf(other));
  return modifiers.join('') + (KEYS[key.toLowerCase()] ?? key.toUpperCase());
}
