/*
 * Groups fields in a `fieldset` that takes its accessible name from the visible label. Without a
 * label, both the text and the reference to it are left out. A `gap` inside `style` wins over the
 * `gap` prop.
 */
import { clsx } from 'clsx';
import { type ComponentProps, type CSSProperties, useId } from 'react';
import styles from './field-group.module.css';
import { FieldLabel, type TextTone } from './field-label';

interface FieldGroupProps extends ComponentProps<'fieldset'> {
  label?: string | undefined;
  labelTone?: TextTone;
  gap?: CSSProperties['gap'];
}

/** A label above its fields. */
export function FieldGroup({
  label,
  labelTone = 'muted',
  gap = '8px',
  className,
  style,
  children,
  ...rest
}: FieldGroupProps) {
  // Unique for each group, so several on one page keep their own names.
  const labelId = useId();
  return (
    <fieldset
      aria-labelledby={label ? labelId : undefined}
      className={clsx(styles.group, className)}
      style={{ gap, ...style }}
      {...rest}
    >
      {label && (
        <FieldLabel id={labelId} tone={labelTone}>
          {label}
        </FieldLabel>
      )}
      {children}
    </fieldset>
  );
}
