import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './divider.module.css';

interface DividerProps extends ComponentProps<'hr'> {
  vertical?: boolean;
  tone?: 'default' | 'soft';
}

/** A thin line without margins. A vertical one is as high as its row. */
export function Divider({ vertical = false, tone = 'default', className, ...rest }: DividerProps) {
  return (
    <hr
      className={clsx(styles.divider, className)}
      data-tone={tone}
      aria-orientation={vertical ? 'vertical' : undefined}
      {...rest}
    />
  );
}
