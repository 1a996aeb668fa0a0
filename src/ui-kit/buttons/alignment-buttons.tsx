/*
 * Draws one button per option and reports the clicked option's value, while the caller keeps the
 * selection.
 */
import type { ComponentType } from 'react';
import { FieldGroup } from '../fields/field-group';
import styles from './alignment-buttons.module.css';

interface AlignmentOption<Value extends string> {
  /**
   * Serves as React key and as the button's accessible name too, so values must be unique and
   * readable as words.
   */
  value: Value;
  icon: ComponentType;
}

interface AlignmentButtonsProps<Value extends string> {
  label?: string | undefined;
  options: readonly AlignmentOption<Value>[];
  /**
   * If undefined or not among the options, no button is marked as pressed.
   */
  value: Value | undefined;
  /**
   * Also called for the alignment that is already selected, as the click handler doesn't compare.
   */
  onChange: (value: Value) => void;
}

/** Buttons with icons, of which one alignment is selected. */
export function AlignmentButtons<Value extends string>({
  label,
  options,
  value: current,
  onChange,
}: AlignmentButtonsProps<Value>) {
  return (
    <FieldGroup label={label}>
      <div className={styles.row}>
        {options.map(({ value, icon: Icon }) => (
          <button
            key={value}
            type="button"
            className={styles.button}
            aria-label={value}
            aria-pressed={value === current}
            onClick={() => onChange(value)}
          >
            <Icon />
          </button>
        ))}
      </div>
    </FieldGroup>
  );
}
