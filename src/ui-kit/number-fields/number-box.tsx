/*
 * Lays out a number field for a parent that owns the editing state. The input takes its text and
 * handlers from `editing`, whereas `value` feeds only the ARIA attributes and the bounds of the
 * stepper. What a step does is left to the parent through `onStep`.
 */
import { clsx } from 'clsx';
import type { ComponentProps, ReactNode } from 'react';
import { FieldLabel } from '../fields/field-label';
import { PanelSurface } from '../layout/panel-surface';
import styles from './number-box.module.css';
import { NumericStepper } from './numeric-stepper';
import type { Direction, NumberEditing } from './use-number-editing';

interface NumberBoxProps {
  editing: NumberEditing;
  /** Accessible name. */
  name: string;
  /**
   * The value last passed in by the parent, which can differ from the text while someone is
   * typing.
   */
  value: number;
  min: number;
  max: number;
  unit: ReactNode;
  onStep: (direction: Direction) => void;
  prefix?: string | undefined;
  /** Text directly after the number. */
  inlineLabel?: string | undefined;
  inputMode?: ComponentProps<'input'>['inputMode'];
  className?: string | undefined;
}

/** A number field with its unit. While the pointer is over it, stepper buttons replace the unit. */
export function NumberBox({
  editing,
  name,
  value,
  min,
  max,
  unit,
  onStep,
  prefix,
  inlineLabel,
  inputMode = 'numeric',
  className,
}: NumberBoxProps) {
  return (
    <PanelSurface
      className={clsx(styles.box, className)}
      data-inline={inlineLabel ? '' : undefined}
      onMouseDown={(event) => {
        // The browser places the caret and selects text by itself here. Presses on the stepper
        // don't arrive at all, since it stops their propagation.
        if (event.target instanceof HTMLInputElement) return;
        // Without this, a press on the unit or prefix would take the focus away from the input
        // again.
        event.preventDefault();
        editing.focus('typing');
      }}
    >
      {prefix && <FieldLabel tone="subtle">{prefix}</FieldLabel>}
      <input
        {...editing.inputProps}
        className={styles.input}
        role="spinbutton"
        inputMode={inputMode}
        aria-label={name}
        aria-valuenow={value}
        aria-valuemin={min}
        aria-valuemax={max}
      />
      {inlineLabel && <span className={styles.inlineLabel}>{inlineLabel}</span>}
      <FieldLabel tone="subtle" className={styles.unit}>
        {unit}
      </FieldLabel>
      <NumericStepper
        onIncrement={() => onStep(1)}
        onDecrement={() => onStep(-1)}
        isIncrementDisabled={value >= max}
        isDecrementDisabled={value <= min}
      />
    </PanelSurface>
  );
}
