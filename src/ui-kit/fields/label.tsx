import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './label.module.css';

/** Heading of a section in a panel. */
export function Label({ className, ...rest }: ComponentProps<'h3'>) {
  return <h3 className={clsx(styles.label, className)} {...rest} />;
}
