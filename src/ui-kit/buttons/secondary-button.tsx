import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './secondary-button.module.css';

/** The dark button for a panel's other actions. It is as wide as the panel. */
export function SecondaryButton({ className, ...rest }: ComponentProps<'button'>) {
  return <button type="button" className={clsx(styles.button, className)} {...rest} />;
}
