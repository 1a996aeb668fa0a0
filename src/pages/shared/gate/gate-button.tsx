import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './gate-button.module.css';

/** The large button of the sign-in and the onboarding. */
export function GateButton({ primary = false, className, ...rest }: ComponentProps<'button'> & { primary?: boolean }) {
  return <button type="button" className={clsx(styles.button, primary && styles.primary, className)} {...rest} />;
}
