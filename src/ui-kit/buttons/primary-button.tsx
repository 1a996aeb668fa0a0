import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './primary-button.module.css';
import { SecondaryButton } from './secondary-button';

/** The white button for a panel's main action. It is as wide as the panel. */
export function PrimaryButton({ className, ...rest }: ComponentProps<'button'>) {
  return <SecondaryButton className={clsx(styles.button, className)} data-primary {...rest} />;
}
