import type { CSSProperties } from 'react';
import styles from './alert-dot.module.css';

/**
 * A red dot at the top right of a label whose control needs attention. The label must be in a positioned element.
 * `ringColor` is the colour of the background.
 */
export function AlertDot({ ringColor }: { ringColor: CSSProperties['color'] }) {
  // Draws an SVG, because a small box would be rounded to whole pixels and look oval.
  return (
    <svg aria-hidden className={styles.dot} width="4.2" height="4.2" viewBox="0 0 4.2 4.2">
      <circle cx="2.1" cy="2.1" r="3.3" style={{ fill: ringColor }} />
      <circle cx="2.1" cy="2.1" r="2.1" className={styles.light} />
    </svg>
  );
}
