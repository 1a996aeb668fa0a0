import { ChevronDown, ChevronUp } from 'lucide-react';
import type { MouseEvent } from 'react';
import styles from './numeric-stepper.module.css';

interface NumericStepperProps {
  onIncrement: () => void;
  onDecrement: () => void;
  isIncrementDisabled?: boolean;
  isDecrementDisabled?: boolean;
}

/** Keeps the focus in the field. Losing it would commit the typed text before the step. */
function keepFocus(event: MouseEvent) {
  event.preventDefault();
  event.stopPropagation();
}

/** The up and down buttons inside a number field, visible while the pointer is over it. */
export function NumericStepper({
  onIncrement,
  onDecrement,
  isIncrementDisabled = false,
  isDecrementDisabled = false,
}: NumericStepperProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the buttons inside are what is pressed
    <span className={styles.stepper} onMouseDown={keepFocus}>
      <button
        type="button"
        tabIndex={-1}
        className={styles.button}
        aria-label="Increase value"
        disabled={isIncrementDisabled}
        onClick={onIncrement}
      >
        <ChevronUp size={12} />
      </button>
      <button
        type="button"
        tabIndex={-1}
        className={styles.button}
        aria-label="Decrease value"
        disabled={isDecrementDisabled}
        onClick={onDecrement}
      >
        <ChevronDown size={12} />
      </button>
    </span>
  );
}
