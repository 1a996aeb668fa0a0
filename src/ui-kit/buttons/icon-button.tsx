import { clsx } from 'clsx';
import type { ComponentProps, CSSProperties } from 'react';
import { Tooltip } from '../menus/tooltip';
import styles from './icon-button.module.css';

interface IconButtonProps extends ComponentProps<'button'> {
  /** "plain" has a background only under the pointer, "overlay" always. */
  tone?: 'plain' | 'overlay';
  /** Width and height in page pixels. */
  size?: number;
  radius?: CSSProperties['borderRadius'];
  /** Opacity of the icon while the pointer isn't over the button. */
  chromeOpacity?: number;
}

/** A square button that shows one icon. Its `title` is its tooltip and, without an `aria-label`, its name. */
export function IconButton({
  tone = 'plain',
  size = 36,
  radius,
  chromeOpacity = 1,
  title,
  className,
  style,
  ...rest
}: IconButtonProps) {
  const look = { width: size, height: size, borderRadius: radius, '--chrome-opacity': chromeOpacity, ...style };
  return (
    <Tooltip text={title}>
      <button
        type="button"
        className={clsx(styles.button, className)}
        data-tone={tone}
        aria-label={title}
        style={look}
        {...rest}
      />
    </Tooltip>
  );
}
