import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './label.module.css';

/** The heading of a section of a panel. */
export function Label({ className, ...rest }: ComponentProps<'h3'>) {
  return <h3 className={clsx(styles.label, className)} {...rest} />;
}
