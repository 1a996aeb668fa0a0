import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './panel-surface.module.css';

interface PanelSurfaceProps extends ComponentProps<'div'> {
  /**
   * "plain" is the ground of a control and "elevated" a raised part inside one; "overlay" is a panel laid over a window's
   * content and "floating" a menu or sheet above that.
   */
  tone?: 'plain' | 'elevated' | 'overlay' | 'floating';
  bordered?: boolean;
}

/** The rounded ground that controls, panels and menus are drawn on. It brings no padding and no layout. */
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
