import { type PointerEvent, useState } from 'react';
import { clamp } from '#render-model/base/numbers';
import { FieldGroup } from '../fields/field-group';
import { PanelSurface } from '../layout/panel-surface';
import { useControlDrag } from '../pointer/use-control-drag';
import { useLatest } from '../use-latest';
import styles from './input-slider.module.css';
import { NumberBox } from './number-box';
import { roundToStep } from './number-steps';
import { useNumberEditing } from './use-number-editing';

export interface InputSliderProps {
  label?: string | undefined;
  /** Accessible name of a slider without a label. */
  name?: string | undefined;
  value: number;
  onChange: (value: number) => void;
  min?: number;
  max?: number;
  unit?: string;
  step?: number;
  /** Number of decimal places that can be typed; unlimited if missing. */
  maxDecimalPlaces?: number | undefined;
}

/** Empty space at both ends of the track. */
const TRACK_INSET_PX = 3;
/** Width of the fill at the lowest value, so that it can be grabbed. */
const SMALLEST_FILL_PX = 16;

function readTypedNumber(text: string, maxDecimalPlaces: number | undefined): number | null {
  const trimmed = text.trim();
  if (trimmed === '') return null;
  if (maxDecimalPlaces !== undefined) {
    const [, whole, decimals = ''] = /^[+-]?(\d*)(?:\.(\d*))?$/.exec(trimmed) ?? [];
    if (whole === undefined || whole + decimals === '' || decimals.length > maxDecimalPlaces) return null;
  }
  const typed = Number(trimmed);
  return Number.isNaN(typed) ? null : typed;
}

/** A slider with a field, for a number that can be typed, stepped or dragged. */
export function InputSlider({
  label,
  name,
  value,
  onChange,
  min = 0,
  max = 200,
  unit = 'px',
  step = 1,
  maxDecimalPlaces,
}: InputSliderProps) {
  const [isDragging, setIsDragging] = useState(false);
  const snapToStep = (raw: number) => clamp(roundToStep(raw, step), min, max);

  const editing = useNumberEditing({
    value,
    onChange,
    takesFractions: true,
    read: (text) => readTypedNumber(text, maxDecimalPlaces),
    settle: (typed) => clamp(typed, min, max),
    step: (from, direction) => snapToStep(from + direction * step),
    filter: (text, before) => {
      const decimals = text.split(/[.,]/).slice(1).join('.');
      return maxDecimalPlaces !== undefined && decimals.length > maxDecimalPlaces ? before : text;
    },
  });

  const startDrag = useControlDrag();
  const latestOnChange = useLatest(onChange);

  function startSliding(press: PointerEvent): void {
    if (press.button !== 0) return;
    const track = press.currentTarget.getBoundingClientRect();
    const usableWidth = track.width - 2 * TRACK_INSET_PX;
    const reportValueUnder = ({ clientX }: { clientX: number }) => {
      const offset = clamp(clientX - track.left - TRACK_INSET_PX, 0, usableWidth);
      latestOnChange.current(snapToStep(min + (offset / usableWidth) * (max - min)));
    };
    // Captures the pointer, so that no other element reacts to it during the drag.
    press.currentTarget.setPointerCapture(press.pointerId);
    setIsDragging(true);
    editing.focus('stepping');
    startDrag(press, {
      onMove: (_travel, move) => reportValueUnder(move),
      onEscape: () => latestOnChange.current(value),
      onEnd: () => setIsDragging(false),
    });
    reportValueUnder(press);
  }

  const fraction = max > min ? (value - min) / (max - min) : 0;

  return (
    <FieldGroup label={label}>
      <div className={styles.row}>
        <NumberBox
          editing={editing}
          className={styles.box}
          name={name ?? label ?? unit}
          value={value}
          min={min}
          max={max}
          unit={unit}
          inputMode="decimal"
          onStep={(direction) => {
            editing.focus('stepping');
            editing.stepBy(direction);
          }}
        />
        <PanelSurface
          className={styles.track}
          data-dragging={isDragging ? '' : undefined}
          // Keeps the focus in the number field, so that arrow keys continue from the dragged value.
          onMouseDown={(event) => event.preventDefault()}
          onPointerDown={startSliding}
        >
          <div
            className={styles.fill}
            style={{ width: `calc(${fraction * 100}% + ${(1 - fraction) * SMALLEST_FILL_PX}px)` }}
          >
            <div className={styles.grip} />
          </div>
        </PanelSurface>
      </div>
    </FieldGroup>
  );
}
