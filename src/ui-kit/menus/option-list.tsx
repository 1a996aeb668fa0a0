import { clsx } from 'clsx';
import type { KeyboardEvent } from 'react';
import styles from './option-list.module.css';

export interface FieldOption<Value extends string | number> {
  value: Value;
  label: string;
}

interface OptionListProps<Value extends string | number> {
  /** Accessible name. */
  name: string;
  options: readonly FieldOption<Value>[];
  value: Value | undefined;
  onChange: (value: Value) => void;
  disabled?: boolean;
  className?: string | undefined;
}

/** Keeps keys pressed in the open menu from the page behind it. The browser closes the menu by itself. */
function keepKeysOfMenu(event: KeyboardEvent<HTMLSelectElement>): void {
  if (event.currentTarget.matches(':open')) event.stopPropagation();
}

/** An invisible `select` over a field. A press anywhere on the field opens its menu. */
export function OptionList<Value extends string | number>({
  name,
  options,
  value,
  onChange,
  disabled = false,
  className,
}: OptionListProps<Value>) {
  const current = String(value);
  const isListed = options.some((option) => String(option.value) === current);
  return (
    <select
      className={clsx(styles.list, className)}
      aria-label={name}
      value={current}
      disabled={disabled}
      onKeyDown={keepKeysOfMenu}
      onKeyUp={keepKeysOfMenu}
      onChange={({ target }) => {
        const chosen = options.find((option) => String(option.value) === target.value);
        if (chosen) onChange(chosen.value);
      }}
    >
      {/* Adds a value that isn't in the list. Otherwise the first option would count as chosen. */}
      {!isListed && <option value={current} hidden />}
      {options.map((option) => (
        <option key={option.value} value={String(option.value)}>
          {option.label}
        </option>
      ))}
    </select>
  );
}
