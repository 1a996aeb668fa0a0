import type { ComponentProps, ReactNode } from 'react';
import styles from './floating.module.css';

/** A row of buttons over the text. A press on it takes neither the focus nor the selection from the text. */
export function FloatingBar({ label, children }: { label: string; children: ReactNode }) {
  return (
    <span role="toolbar" aria-label={label} className={styles.bar} onMouseDown={(event) => event.preventDefault()}>
      {children}
    </span>
  );
}

export const BarButton = (props: ComponentProps<'button'>) => (
  <button type="button" {...props} className={styles.button} />
);

export const BarDivider = () => <span className={styles.divider} />;
