import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './dock-button.module.css';

export interface DockButtonProps extends ComponentProps<'button'> {
  /** "solid" always has a background. "choice" is for the large buttons "Record" and "Capture" of the first view. */
  tone?: 'plain' | 'solid' | 'choice';
  /** Whether the button's menu is open or its feature is switched on. */
  isActive?: boolean;
}

/** A button of the dock's bar, as wide as its content. */
export function DockButton({ tone = 'plain', isActive = false, className, ...rest }: DockButtonProps) {
  return (
    <button
      type="button"
      className={clsx(styles.button, className)}
      data-tone={tone}
      data-active={isActive ? '' : undefined}
      // Ignores the repeats of a held key, which would revert the previous press, such as a pause.
      onKeyDown={(event) => event.key === 'Enter' && event.repeat && event.preventDefault()}
      {...rest}
    />
  );
}
