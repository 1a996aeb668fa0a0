import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './screen-note.module.css';

/** Text over the live screen. It has a background, since any picture can be below it. */
export function ScreenNote({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={clsx(styles.note, className)} {...rest} />;
}
