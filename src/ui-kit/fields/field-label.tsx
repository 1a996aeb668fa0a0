import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './field-label.module.css';

export type TextTone = 'default' | 'muted' | 'subtle';

interface FieldLabelProps extends ComponentProps<'span'> {
  tone?: TextTone;
  /** Takes the place of the tone. */
  color?: string | undefined;
}

/** The small text that names a field or stands inside a control. */
export function FieldLabel({ tone = 'default', color, className, style, ...rest }: FieldLabelProps) {
  return (
    <span
      className={clsx(styles.label, className)}
      data-tone={tone}
      style={color ? { color, ...style } : style}
      {...rest}
    />
  );
}
