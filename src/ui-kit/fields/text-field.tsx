/*
 * Renders a text input whose defaults, such as no spell checking, give way to the props passed in.
 */
import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './text-field.module.css';

/** A text field with one line. */
export function TextField({ className, ...rest }: ComponentProps<'input'>) {
  return (
    <input type="text" className={clsx(styles.field, className)} autoComplete="off" spellCheck={false} {...rest} />
  );
}
