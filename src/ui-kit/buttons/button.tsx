import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './button.module.css';

export interface ButtonProps extends ComponentProps<'button'> {
  tone?: 'default' | 'secondary' | 'destructive';
}

/** A button with a label, an icon or both. The default tone marks the most important action. */
export function Button({ tone = 'default', className, ...rest }: ButtonProps) {
  return <button type="button" className={clsx(styles.button, className)} data-tone={tone} {...rest} />;
}
