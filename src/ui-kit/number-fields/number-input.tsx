/*
 * Builds a labelled number field with two ways to step. The arrows inside the `NumberBox` continue
 * from the typed text through `editing.stepBy`, while the large minus and plus buttons start from
 * `value`. The number of decimals in `step` decides whether a point can be typed and how results
 * are rounded.
 */
import { Minus, Plus } from 'lucide-react';
import { clamp } from '#render-model/base/numbers';
import { FieldGroup } from '../fields/field-group';
import { Divider } from '../layout/divider';
import { PanelSurface } from '../layout/panel-surface';
import { NumberBox } from './number-box';
import styles from './number-input.module.css';
import { decimalsOf, withDecimals } from './number-steps';
import { type Direction, useNumberEditing } from './use-number-editing';

export interface NumberInputProps {
  label: string;
  value: number;
  onChange: (value: number) => void;
  unit: string;
  /** Text directly after the number. The unit is then at the right end of the field. */
  inlineLabel?: string | undefined;
  min?: number;
  max?: number;
  step?: number;
  showLabel?: boolean;
}

/** Removes all characters that can't be part of a number. */
function keepNumberCharacters(text: string, allowsMinus: boolean, allowsPoint: boolean): string {
  let kept = '';
  for (const character of text) {
    const isDigit = character >= '0' && character <= '9';
    // A minus counts only as the first kept character: "-5-5" becomes "-55".
    const isSign = character === '-' && allowsMinus && kept === '';
    // Keeps the first point or comma and drops later ones, so "1a.2.34" becomes "1.234". The comma
    // itself is left as typed.
    const isPoint = /[.,]/.test(character) && allowsPoint && !/[.,]/.test(kept);
    if (isDigit || isSign || isPoint) kept += character;
  }
  return kept;
}

/**
 * Returns null for an empty text or a lone minus, which hold no number.
 */
function readDecimalNumber(text: string): number | null {
  const typed = Number.parseFloat(text);
  return Number.isNaN(typed) ? null : typed;
}

/** A number field with stepper buttons. */
export function NumberInput({
  label,
  value,
  onChange,
  unit,
  inlineLabel,
  min = 0,
  max = 999,
  step = 1,
  showLabel = true,
}: NumberInputProps) {
  const decimals = decimalsOf(step);
  // Clamps first, then rounds to the decimals of the step, not to its multiples: with a step of
  // 0.05, 1.234 becomes 1.23.
  const settle = (raw: number) => withDecimals(clamp(raw, min, max), decimals);

  const editing = useNumberEditing({
    value,
    onChange,
    takesFractions: decimals > 0,
    read: readDecimalNumber,
    settle,
    // Keeps the distance to the multiples of the step: 0.33 goes to 0.38. `settle` also removes
    // errors of binary fractions.
    step: (from, direction) => settle(from + direction * step),
    filter: (text) => keepNumberCharacters(text, min < 0, decimals > 0),
  });

  const stepFromValue = (direction: Direction) => {
    // Ignores typed text. At a bound the clamped value is reported again, since these buttons are
    // never disabled.
    editing.report(settle(value + direction * step));
    editing.focus('stepping');
  };

  // The surface around the large buttons prevents the default of a mouse press. Otherwise the
  // field would lose the focus and commit its text before the click is handled.
  return (
    <FieldGroup label={showLabel ? label : undefined}>
      <div className={styles.row}>
        <NumberBox
          editing={editing}
          className={styles.box}
          name={label}
          value={value}
          min={min}
          max={max}
          unit={unit}
          inlineLabel={inlineLabel}
          inputMode={decimals > 0 ? 'decimal' : 'numeric'}
          onStep={(direction) => {
            editing.focus('stepping');
            editing.stepBy(direction);
          }}
        />
        <PanelSurface className={styles.buttons} onMouseDown={(event) => event.preventDefault()}>
          <button type="button" className={styles.button} aria-label="-" onClick={() => stepFromValue(-1)}>
            <Minus size={14} />
          </button>
          <Divider vertical tone="soft" className={styles.divider} />
          <button type="button" className={styles.button} aria-label="+" onClick={() => stepFromValue(1)}>
            <Plus size={14} />
          </button>
        </PanelSurface>
      </div>
    </FieldGroup>
  );
}
