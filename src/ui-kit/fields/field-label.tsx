import { clsx } from 'clsx';
import type { ComponentProps } from 'react';
import styles from './field-label.module.css';

export type TextTone = 'default' | 'muted' | 'subtle';

interface FieldLabelProps extends ComponentProps<'span'> {
  tone?: TextTone;
  /** Overrides the colour of `tone`. */
  color?: string | undefined;
}

/** A small text that names a field or is part of a control. */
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
