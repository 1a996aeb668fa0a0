/*
 * Combines a typed whole number with a list of usual ones. Typed text is filtered to digits, read,
 * then settled within the bounds by `useNumberEditing`, while a choice from the list goes straight
 * to `editing.report`. Both ways end in the same `onChange`.
 */
import { ChevronDown } from 'lucide-react';
import { clamp } from '#render-model/base/numbers';
import { PanelSurface } from '../layout/panel-surface';
import { OptionList } from '../menus/option-list';
import styles from './editable-number-dropdown-field.module.css';
import { useNumberEditing } from './use-number-editing';

interface EditableNumberDropdownFieldProps {
  value: number;
  options: readonly number[];
  onChange: (value: number) => void;
  min?: number;
  max?: number;
}

const MOST_DIGITS = 3;

/** A field for a whole number that can be typed or chosen from a list, such as a font size. */
export function EditableNumberDropdownField({
  value,
  options,
  onChange,
  min = 0,
  max = 999,
}: EditableNumberDropdownFieldProps) {
  const settle = (typed: number) => clamp(Math.round(typed), min, max);
  const editing = useNumberEditing({
    value,
    onChange,
    // Reads an empty field as 0, which is then raised to the minimum.
    read: Number,
    settle,
    step: (from, direction) => settle(from + direction),
    // Drops points and signs too, before the text is cut: "1x234" becomes "123", and "12.5"
    // becomes "125", not 12 or 13.
    filter: (text) => text.replaceAll(/\D/g, '').slice(0, MOST_DIGITS),
  });

  return (
    <PanelSurface
      className={styles.field}
      onMouseDown={(event) => {
        // Only a press on the bare surface is handled. Preventing the default for the list would
        // keep its menu from opening, and for the input it would stop the caret from being placed.
        if (event.target !== event.currentTarget) return;
        event.preventDefault();
        editing.focus('typing');
      }}
    >
      <input
        {...editing.inputProps}
        className={styles.input}
        role="spinbutton"
        inputMode="numeric"
        aria-label="Size"
        aria-valuenow={value}
        aria-valuemin={min}
        aria-valuemax={max}
      />
      <span className={styles.dropdown}>
        <ChevronDown size={14} />
        <OptionList
          name="Usual sizes"
          options={options.map((option) => ({ value: option, label: String(option) }))}
          value={value}
          onChange={editing.report}
        />
      </span>
    </PanelSurface>
  );
}
