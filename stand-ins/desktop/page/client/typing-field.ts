/** Key code of keys from which the browser composes a character. It comes before `isComposing` is set. */
const COMPOSING_KEY_CODE = 229;

/** True while a character is being composed. The text field gets the complete character. */
export const isComposing = (event: KeyboardEvent): boolean =>
  event.isComposing || event.key === 'Dead' || event.keyCode === COMPOSING_KEY_CODE;

/**
 * Creates an invisible text field that has the focus while no other control needs it. Browsers compose characters, such
 * as accented ones or those of an input method, only in text fields. Returns a function that tells whether the field
 * has the focus.
 */
export function createTypingField(type: (text: string) => void, signal: AbortSignal): () => boolean {
  const field = document.body.appendChild(document.createElement('textarea'));
  field.className = 'typing';
  field.ariaLabel = 'Keyboard of the desktop';
  // Keeps a tablet's on-screen keyboard closed, which would cover the desktop after every tap.
  field.inputMode = 'none';

  const isFree = () => [null, document.body, field].includes(document.activeElement as HTMLElement | null);
  const takeKeys = () => {
    if (isFree()) field.focus({ preventScroll: true });
  };
  const give = (event: Event) => {
    if ((event as InputEvent).isComposing && event.type === 'input') return;
    const text = field.value;
    field.value = '';
    if (text) type(text);
  };

  field.addEventListener('input', give);
  field.addEventListener('compositionend', give);
  // Takes the focus back a moment after these events, because during them no element has it yet.
  for (const name of ['focusout', 'mouseup', 'keyup'])
    addEventListener(name, () => setTimeout(() => !signal.aborted && takeKeys()), { signal });
  signal.addEventListener('abort', () => field.remove());
  takeKeys();
  return isFree;
}
