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
  /** Where the last run ended. Typing that goes on there belongs to it. */
  let endOfRun: number | null = null;
  /** An input method, as for Japanese, replaces what it composes at every key, all of which belongs to one run. */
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
    // Not reported: an edit would end the editor's Redo, which brings the typing back once the field is left.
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
    const goesOn = isTyping(event) && selectionStart === selectionEnd && selectionStart === endOfRun;
    if (!goesOn && !isComposing) remember();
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
      // The editor's step is now the last that was undone, so Redo begins with it.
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
 * Undo in a text area by runs of typing, since the field was entered. The browser's own runs end whenever a text changes
 * anywhere in the page, which in an editor happens at every letter. An editor that offers `EditMarks` gets the keys for as
 * long as nothing is typed. A field that isn't controlled names its text, to show what the editor makes of it then: the
 * next letter would bring the old text back.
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
