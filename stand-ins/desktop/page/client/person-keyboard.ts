import type { Modifiers } from '../../desktop-records';

const hasCommandKey = /Mac|iPhone|iPad/.test(navigator.platform);

/**
 * Reads the modifier keys. On a keyboard without a Command key, Control replaces it, since the application runs as on a
 * Mac.
 */
export function modifiersOf({ shiftKey, ctrlKey, altKey, metaKey }: MouseEvent | KeyboardEvent): Modifiers {
  const [control, meta] = hasCommandKey ? [ctrlKey, metaKey] : [metaKey, ctrlKey];
  return { shift: shiftKey, control, alt: altKey, meta };
}

export function keyOf({ key }: KeyboardEvent): string {
  if (hasCommandKey) return key;
  if (key === 'Control') return 'Meta';
  return key === 'Meta' ? 'Control' : key;
}
