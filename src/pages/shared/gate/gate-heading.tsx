import type { ReactNode } from 'react';
import styles from './gate-heading.module.css';

interface GateHeadingProps {
  title: string;
  /** Second line of the title, in a muted colour. */
  mutedTitle?: string;
  /** Text below the title. Content in `<strong>` is white. */
  description?: ReactNode;
}

export function GateHeading({ title, mutedTitle, description }: GateHeadingProps) {
  return (
    <>
      <h1 className={styles.title}>
        {title} {mutedTitle && <span className={styles.muted}>{mutedTitle}</span>}
      </h1>
      {description && <p className={styles.description}>{description}</p>}
    </>
  );
}
