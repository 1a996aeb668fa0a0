import type { ComponentProps, ReactNode } from 'react';
import styles from './floating.module.css';

/** Row of buttons above the text. Pressing one keeps the focus and the selection in the text. */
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
