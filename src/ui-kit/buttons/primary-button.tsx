import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './primary-button.module.css';
import { SecondaryButton } from './secondary-button';

/** The white button as wide as its panel: what the panel is there for. */
export function PrimaryButton({ className, ...rest }: ComponentProps<'button'>) {
  return <SecondaryButton className={clsx(styles.button, className)} data-primary {...rest} />;
}
