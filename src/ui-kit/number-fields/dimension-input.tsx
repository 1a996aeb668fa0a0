import { clamp } from '#render-model/base/numbers';
import { NumberBox } from './number-box';
import { useNumberEditing } from './use-number-editing';

export interface DimensionInputProps {
  /** Text before the number, such as "W" or "H". */
  prefix?: string | undefined;
  /** Accessible name, if the prefix and unit aren't enough. */
  name?: string | undefined;
  value: number;
  onChange: (value: number) => void;
  unit?: string;
  min?: number;
  max?: number;
}

function readWholeNumber(text: string): number | null {
  const typed = Number.parseInt(text, 10);
  return Number.isNaN(typed) ? null : typed;
}

/** A field for a whole number with a unit. */
export function DimensionInput({
  prefix,
  name,
  value,
  onChange,
  unit = 'px',
  min = 1,
  max = 7680,
}: DimensionInputProps) {
  const settle = (typed: number) => clamp(typed, min, max);
  const editing = useNumberEditing({
    value,
    onChange,
    read: readWholeNumber,
    settle,
    step: (from, direction) => settle(from + direction),
  });

  return (
    <NumberBox
      editing={editing}
      name={name ?? prefix ?? unit}
      value={value}
      min={min}
      max={max}
      unit={unit}
      prefix={prefix}
      onStep={(direction) => {
        editing.focus('typing');
        editing.stepBy(direction);
      }}
    />
  );
}
