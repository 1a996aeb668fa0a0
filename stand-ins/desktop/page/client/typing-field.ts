/** Browsers mark the keys from which they compose a letter with this code, and only then say that they compose. */
const COMPOSING_KEY_CODE = 229;

/** The letter comes to the text field once it is complete. */
export const isComposing = (event: KeyboardEvent): boolean =>
  event.isComposing || event.key === 'Dead' || event.keyCode === COMPOSING_KEY_CODE;

/**
 * An invisible text field that has the keys while nothing else on the page wants them: browsers compose letters, such as
 * an accented one or those of an input method, only in such a field. Returns whether the keys are free.
 */
export function createTypingField(type: (text: string) => void, signal: AbortSignal): () => boolean {
  const field = document.body.appendChild(document.createElement('textarea'));
  field.className = 'typing';
  field.ariaLabel = 'Keyboard of the desktop';
  // A tablet's own keyboard would cover the desktop after every tap.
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
  // The focus is nowhere until such an event has ended.
  for (const name of ['focusout', 'mouseup', 'keyup'])
    addEventListener(name, () => setTimeout(() => !signal.aborted && takeKeys()), { signal });
  signal.addEventListener('abort', () => field.remove());
  takeKeys();
  return isFree;
}
