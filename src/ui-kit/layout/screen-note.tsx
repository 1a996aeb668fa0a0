import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './screen-note.module.css';

/** Words over the live screen. Any picture can lie below, so they bring their own ground. */
export function ScreenNote({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={clsx(styles.note, className)} {...rest} />;
}
