import { clsx } from 'clsx';
import type { ReactNode } from 'react';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import type { LibraryTypeFilter } from '../data/library-items';
import styles from './library-section-tabs.module.css';

interface TabOption<Value> {
  value: Value;
  label: string;
}

export const TYPE_FILTER_OPTIONS = listOptions<LibraryTypeFilter>({
  all: 'All',
  recording: 'Recordings',
  capture: 'Captures',
});

interface LibrarySectionTabsProps<Value> {
  options: readonly TabOption<Value>[];
  active: Value;
  onSelect: (value: Value) => void;
  /** Sets the row's width and margins in place of the usual ones. */
  className?: string | undefined;
  /** Stands at the right. */
  children?: ReactNode;
}

/** The bar at the top of every section. */
export function LibrarySectionTabs<Value extends string>(props: LibrarySectionTabsProps<Value>) {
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
