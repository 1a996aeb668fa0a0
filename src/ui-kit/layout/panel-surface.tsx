import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './panel-surface.module.css';

interface PanelSurfaceProps extends ComponentProps<'div'> {
  /**
   * "plain" is the background of a control, "elevated" a raised part inside it, "overlay" a panel over a window's
   * content, and "floating" a menu or sheet above that.
   */
  tone?: 'plain' | 'elevated' | 'overlay' | 'floating';
  bordered?: boolean;
}

/** The rounded background of controls, panels and menus. It has no padding and no layout. */
export function PanelSurface({ tone = 'plain', bordered = false, className, ...rest }: PanelSurfaceProps) {
  return (
    <div
      className={clsx(styles.surface, className)}
      data-tone={tone}
      data-bordered={bordered ? '' : undefined}
      {...rest}
    />
  );
}
