import { type ChangeEvent, type KeyboardEvent, useRef, useState } from 'react';
import { isUndoForEditor } from '../is-undo-for-editor';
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
  const [mode, setMode] = useState<EditMode>('none');
  /**
   * Typed text that isn't reported yet. Without typing it stays null, and leaving the field reports nothing, since the
   * field may show a rounded, clamped or inherited number.
   */
  const [typed, setTyped] = useState<string | null>(null);
  const text = typed ?? String(value);

  /** Filters the text again, because the text of an input method wasn't filtered while it was typed. */
  const readTyped = () =>
    typed === null ? null : read(toPlainNumber(filter(toPlainDigits(typed), typed), takesFractions));

  const changeMode = (next: EditMode) => {
    setTyped(null);
    setMode(next);
  };

  const focus = (nextMode: 'typing' | 'stepping') => {
    if (document.activeElement === inputRef.current) {
      if (nextMode === 'stepping') changeMode(nextMode);
      return;
    }
    modeOfNextFocus.current = nextMode;
    inputRef.current?.focus({ preventScroll: true });
  };

  const report = (next: number) => {
    onChange(next);
    setTyped(null);
  };

  const stepBy = (direction: Direction) => report(step(readTyped() ?? value, direction));

  return {
    focus,
    report,
    stepBy,
    inputProps: {
      ref: inputRef,
      value: text,
      'data-holds-typing': typed !== null && text === String(value) ? 'undone' : text !== String(value),
      readOnly: mode === 'stepping',
      'data-mode': mode,
      autoComplete: 'off',
      spellCheck: false,
      onFocus: () => {
        changeMode(modeOfNextFocus.current);
        modeOfNextFocus.current = 'typing';
      },
      onPointerDown: () => {
        if (mode !== 'typing') changeMode('typing');
      },
      onBlur: () => {
        const next = readTyped();
        if (next !== null) onChange(settle(next));
        changeMode('none');
      },
      onChange: ({ target, nativeEvent }: ChangeEvent<HTMLInputElement>) => {
        setTyped(isComposing(nativeEvent) ? target.value : filter(toPlainDigits(target.value), text));
      },
      onKeyDown: (event: KeyboardEvent<HTMLInputElement>) => {
        if (event.nativeEvent.isComposing) return;
        // Discards the typed text, so that the field shows the value that the editor restores, even if it equals the
        // old value.
        if (isUndoForEditor(event.nativeEvent)) setTyped(null);
        if (event.key === 'Enter') event.currentTarget.blur();
        if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
        event.preventDefault();
        stepBy(event.key === 'ArrowUp' ? 1 : -1);
      },
    },
  };
}
