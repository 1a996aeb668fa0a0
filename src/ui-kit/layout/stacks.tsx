import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './stacks.module.css';

/** The sections of a panel, one below the other. */
export function PanelColumn({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={clsx(styles.column, className)} {...rest} />;
}

/** Fields side by side, all of the same width. */
export function FieldRow({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={clsx(styles.row, className)} {...rest} />;
}
