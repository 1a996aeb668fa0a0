/*
 * Draws a row of toggle buttons with optional content beside them, and supplies the options for
 * filtering by type. The bar keeps no state: a click passes the value to `onSelect`, and another
 * button appears pressed once the caller passes a new `active`.
 */
import { clsx } from 'clsx';
import type { ReactNode } from 'react';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import type { LibraryTypeFilter } from '../data/library-items';
import styles from './library-section-tabs.module.css';

interface TabOption<Value> {
  value: Value;
  label: string;
}

/**
 * The keys are the filter values, the texts are the button labels. The browser tests find a filter
 * by its exact label, such as "Captures".
 */
export const TYPE_FILTER_OPTIONS = listOptions<LibraryTypeFilter>({
  all: 'All',
  recording: 'Recordings',
  capture: 'Captures',
});

interface LibrarySectionTabsProps<Value> {
  options: readonly TabOption<Value>[];
  active: Value;
  onSelect: (value: Value) => void;
  /** Class that replaces the default width and margins of the row. */
  className?: string | undefined;
  /** Content on the right side. */
  children?: ReactNode;
}

/** Bar at the top of a library section. */
export function LibrarySectionTabs<Value extends string>(props: LibrarySectionTabsProps<Value>) {
  // The default class applies if `className` is undefined. A given class takes its place instead
  // of being added.
  const { options, active, onSelect, className = styles.wide, children } = props;
  return (
    <header className={styles.bar}>
      <div className={clsx(styles.row, className)}>
        {options.map(({ value, label }) => (
          <button
            key={value}
            type="button"
            className={styles.tab}
            aria-pressed={value === active}
            onClick={() => onSelect(value)}
          >
            {label}
          </button>
        ))}
        {children && <div className={styles.actions}>{children}</div>}
      </div>
    </header>
  );
}
