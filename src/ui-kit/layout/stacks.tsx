import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './stacks.module.css';

/** Arranges the sections of a panel below each other. */
export function PanelColumn({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={clsx(styles.column, className)} {...rest} />;
}

/** Arranges fields of equal width side by side. */
export function FieldRow({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={clsx(styles.row, className)} {...rest} />;
}
