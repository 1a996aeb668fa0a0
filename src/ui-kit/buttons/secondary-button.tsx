import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './secondary-button.module.css';

/** The dark button as wide as its panel. */
export function SecondaryButton({ className, ...rest }: ComponentProps<'button'>) {
  return <button type="button" className={clsx(styles.button, className)} {...rest} />;
}
