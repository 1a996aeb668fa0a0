import { type RefObject, useContext, useEffect, useRef } from 'react';
import { EditMarks, type MarkEdits } from '../edit-marks';

interface TypedText {
  text: string;
  selectionStart: number;
  selectionEnd: number;
}

const isTyping = ({ inputType }: InputEvent) => !/By|From/.test(inputType);

function keepTypingHistory(
  field: HTMLTextAreaElement,
  markEdits: MarkEdits | null,
  setFollowing: (isFollowing: boolean) => void,
): () => void {
  const listening = new AbortController();
  let past: (TypedText & { takeBack: ReturnType<MarkEdits> | undefined })[] = [];
  let future: TypedText[] = [];
  /** Position of the cursor after the last typing. Typing that continues there belongs to the same undo step. */
  let endOfRun: number | null = null;
  /** True while an input method, as for Japanese, composes text. All its changes belong to one undo step. */
  let isComposing = false;

  const read = (): TypedText => ({
    text: field.value,
    selectionStart: field.selectionStart,
    selectionEnd: field.selectionEnd,
  });
  const remember = () => past.push({ ...read(), takeBack: markEdits?.() });

  function show({ text, selectionStart, selectionEnd }: TypedText): void {
    endOfRun = null;
    field.setRangeText(text, 0, field.value.length);
    field.setSelectionRange(selectionStart, selectionEnd);
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  }

  function undo(): void {
    const before = past.pop();
    if (!before) return;
    future.push(read());
    if (!before.takeBack) {
      show(before);
      return;
    }
    before.takeBack(true);
    endOfRun = null;
    // Sets the text directly. An edit would clear the editor's Redo, which restores the text after the field is left.
    field.value = before.text;
    field.setSelectionRange(before.selectionStart, before.selectionEnd);
  }

  function redo(): void {
    const after = future.pop();
    if (!after) return;
    remember();
    show(after);
  }

  const listen = <Type extends keyof HTMLElementEventMap>(type: Type, on: (event: HTMLElementEventMap[Type]) => void) =>
    field.addEventListener(type, on, listening);
  listen('focus', () => {
    [past, future, endOfRun] = [[], [], null];
  });
  listen('beforeinput', (event) => {
    const { selectionStart, selectionEnd } = field;
    const continuesRun = isTyping(event) && selectionStart === selectionEnd && selectionStart === endOfRun;
    if (!continuesRun && !isComposing) remember();
    isComposing = event.isComposing;
    future = [];
    endOfRun = null;
    setFollowing(false);
  });
  listen('input', (event) => {
    if (event instanceof InputEvent && event.inputType && isTyping(event)) endOfRun = field.selectionEnd;
  });
  listen('compositionend', () => {
    isComposing = false;
  });
  listen('keydown', (event) => {
    const { metaKey, ctrlKey, shiftKey, altKey, isComposing } = event;
    const key = event.key.toLowerCase();
    if (!(metaKey || ctrlKey) || altKey || isComposing || (key !== 'z' && key !== 'y')) return;
    const isRedo = key === 'y' || shiftKey;
    if (markEdits && past.length === 0 && (!isRedo || future.length === 0)) {
      // Clears the field's own Redo steps, because Redo has to start with the editor's step, which was undone last.
      future = [];
      setFollowing(true);
      return;
    }
    event.preventDefault();
    if (isRedo) redo();
    else undo();
  });
  return () => listening.abort();
}

/**
 * Adds Undo and Redo to a text area, in steps of continuous typing since it got the focus. The browser's own steps end
 * whenever any text in the page changes, which happens at each letter in an editor. If the editor provides `EditMarks`,
 * it gets these keys as long as nothing has been typed. An uncontrolled field passes its text, so that it follows the
 * editor's undo; otherwise the next letter would restore the old text.
 */
export function useTypingHistory(field: RefObject<HTMLTextAreaElement | null>, text?: string): void {
  const markEdits = useContext(EditMarks);
  const isFollowing = useRef(false);
  useEffect(
    () =>
      keepTypingHistory(field.current!, markEdits, (follows) => {
        isFollowing.current = follows;
      }),
    [field, markEdits],
  );
  useEffect(() => {
    if (isFollowing.current && text !== undefined) field.current!.value = text;
  }, [field, text]);
}
