import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './dock-button.module.css';

export interface DockButtonProps extends ComponentProps<'button'> {
  /** "solid" always has a ground, "choice" is one of the two large buttons of the mode picker. */
  tone?: 'plain' | 'solid' | 'choice';
  /** Its menu is open, or what it turns on is on. */
  isActive?: boolean;
}

/** A button of the dock's bar: as wide as its content, and square around an icon. */
export function DockButton({ tone = 'plain', isActive = false, className, ...rest }: DockButtonProps) {
  return (
    <button
      type="button"
      className={clsx(styles.button, className)}
      data-tone={tone}
      data-active={isActive ? '' : undefined}
      // Each repeat of a held key would undo the press before it: stop what has just started, or resume what has paused.
      onKeyDown={(event) => event.key === 'Enter' && event.repeat && event.preventDefault()}
      {...rest}
    />
  );
}
