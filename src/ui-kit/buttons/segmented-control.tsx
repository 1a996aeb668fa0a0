/*
 * Shows the options as segments of equal width, with a highlight that slides behind the selected
 * one. The position of `value` in `options` determines the highlight, the hidden dividers and the
 * pressed button alike, and a click reports a value for the caller to pass back.
 */
import type { ReactNode } from 'react';
import { Divider } from '../layout/divider';
import { PanelSurface } from '../layout/panel-surface';
import styles from './segmented-control.module.css';

/**
 * `String(value)` is the React key, so two options must not give the same string.
 */
export interface SegmentOption<Value> {
  value: Value;
  label: ReactNode;
  disabled?: boolean;
}

interface SegmentedControlProps<Value> {
  options: readonly SegmentOption<Value>[];
  value: Value | undefined;
  /** Disables all options. */
  disabled?: boolean;
  onChange: (value: Value) => void;
}

/** Picks one option out of a few. */
export function SegmentedControl<Value>({ options, value, disabled = false, onChange }: SegmentedControlProps<Value>) {
  // Compares by identity, so an object must be the same instance. Without a match the index is -1,
  // and no highlight is drawn.
  const selectedIndex = options.findIndex((option) => option.value === value);
  const widthPercent = 100 / options.length;
  // `translateX` counts in widths of the highlight itself: of four options, index 2 is 25% wide
  // and moves by 200%. Divider `index` lies between options `index` and `index + 1`, so the
  // dividers at 50% and 75% are hidden there.
  return (
    <PanelSurface className={styles.bar}>
      {selectedIndex >= 0 && (
        <div
          className={styles.highlight}
          style={{ width: `${widthPercent}%`, transform: `translateX(${selectedIndex * 100}%)` }}
        >
          <PanelSurface tone="elevated" className={styles.highlightPanel} />
        </div>
      )}
      {options.slice(1).map((option, index) => (
        <Divider
          key={String(option.value)}
          vertical
          tone="soft"
          className={styles.divider}
          data-hidden={selectedIndex === index || selectedIndex === index + 1 ? '' : undefined}
          style={{ left: `${(index + 1) * widthPercent}%` }}
        />
      ))}
      {options.map((option, index) => (
        <button
          key={String(option.value)}
          type="button"
          className={styles.segment}
          aria-pressed={index === selectedIndex}
          disabled={disabled || option.disabled}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </PanelSurface>
  );
}

/** The name under which the inspector panels use `SegmentedControl`. */
export const Switcher = SegmentedControl;
