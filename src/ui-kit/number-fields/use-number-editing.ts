import { type ChangeEvent, type KeyboardEvent, useRef, useState } from 'react';
import { isComposing, toPlainDigits, toPlainNumber } from './typed-number';

export type Direction = 1 | -1;

/** While stepping, the box has the focus for its arrow keys, but shows no caret and can't be typed in. */
type EditMode = 'none' | 'typing' | 'stepping';

interface NumberEditingOptions {
  value: number;
  onChange: (value: number) => void;
  takesFractions?: boolean;
  /** The number that a typed text stands for, or null. Gets plain digits, and a point for the fraction. */
  read: (text: string) => number | null;
  /** What is reported for a typed number. */
  settle: (typed: number) => number;
  /** The number that follows another in a direction. */
  step: (from: number, direction: Direction) => number;
  /** What stands in the box after an edit. It may have a comma for the fraction. */
  filter?: (text: string, before: string) => string;
}

export type NumberEditing = ReturnType<typeof useNumberEditing>;

/** A number in a text box: typed text counts when the box is left, arrow keys and buttons count at once. */
export function useNumberEditing({
  value,
  onChange,
  takesFractions = false,
  read,
  settle,
  step,
  filter = (text) => text,
}: NumberEditingOptions) {
  const inputRef = useRef<HTMLInputElement>(null);
  const modeOfNextFocus = useRef<EditMode>('typing');
  /** Merely passing through the box reports nothing: it may show a rounded, clamped or inherited number. */
  const hasTyped = useRef(false);
  const [mode, setMode] = useState<EditMode>('none');
  const [text, setText] = useState('');
  const isTyping = mode === 'typing';

  /** Filtered once more: what an input method has composed stands in the box as it was typed. */
  const readTyped = () => read(toPlainNumber(filter(toPlainDigits(text), text), takesFractions));

  const startTyping = () => {
    hasTyped.current = false;
    setText(String(value));
    setMode('typing');
  };

  const focus = (nextMode: 'typing' | 'stepping') => {
    if (document.activeElement === inputRef.current) {
      if (nextMode === 'stepping') setMode(nextMode);
      return;
    }
    modeOfNextFocus.current = nextMode;
    inputRef.current?.focus({ preventScroll: true });
  };

  const report = (next: number) => {
    onChange(next);
    setText(String(next));
  };

  const stepBy = (direction: Direction) => report(step((isTyping ? readTyped() : null) ?? value, direction));

  return {
    focus,
    report,
    stepBy,
    inputProps: {
      ref: inputRef,
      value: isTyping ? text : String(value),
      readOnly: mode === 'stepping',
      'data-mode': mode,
      autoComplete: 'off',
      spellCheck: false,
      onFocus: () => {
        if (modeOfNextFocus.current === 'typing') startTyping();
        else setMode(modeOfNextFocus.current);
        modeOfNextFocus.current = 'typing';
      },
      onPointerDown: () => {
        if (!isTyping) startTyping();
      },
      onBlur: () => {
        const typed = isTyping && hasTyped.current ? readTyped() : null;
        if (typed !== null) onChange(settle(typed));
        setMode('none');
      },
      onChange: ({ target, nativeEvent }: ChangeEvent<HTMLInputElement>) => {
        hasTyped.current = true;
        setText((before) => (isComposing(nativeEvent) ? target.value : filter(toPlainDigits(target.value), before)));
      },
      onKeyDown: (event: KeyboardEvent<HTMLInputElement>) => {
        if (event.nativeEvent.isComposing) return;
        if (event.key === 'Enter') event.currentTarget.blur();
        if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
        event.preventDefault();
        stepBy(event.key === 'ArrowUp' ? 1 : -1);
      },
    },
  };
}
