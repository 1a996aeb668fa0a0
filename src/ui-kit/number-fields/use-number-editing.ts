import { type ChangeEvent, type KeyboardEvent, useRef, useState } from 'react';
import { isComposing, toPlainDigits, toPlainNumber } from './typed-number';

export type Direction = 1 | -1;

/** "stepping" means that the field has the focus for its arrow keys, but shows no cursor and can't be typed in. */
type EditMode = 'none' | 'typing' | 'stepping';

interface NumberEditingOptions {
  value: number;
  onChange: (value: number) => void;
  takesFractions?: boolean;
  /** Parses the typed text or returns null. Digits are ordinary ones, and the decimal point is a point. */
  read: (text: string) => number | null;
  /** Converts the typed number into the value to report, for instance by clamping it. */
  settle: (typed: number) => number;
  /** Returns the next number in a direction. */
  step: (from: number, direction: Direction) => number;
  /** Returns the text that the field shows after an edit. A comma can be the decimal point. */
  filter?: (text: string, before: string) => string;
}

export type NumberEditing = ReturnType<typeof useNumberEditing>;

/**
 * Handles editing of a number in a text field. Typed text is committed when the field loses the focus, a step at once.
 */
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
  /**
   * True after typing. Without typing, leaving the field reports nothing, since it may show a rounded, clamped or
   * inherited number.
   */
  const hasTyped = useRef(false);
  const [mode, setMode] = useState<EditMode>('none');
  const [text, setText] = useState('');
  const isTyping = mode === 'typing';

  /** Filtered again, because the text of an input method wasn't filtered while it was typed. */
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
