import type { CSSProperties } from 'react';
import styles from './alert-dot.module.css';

/**
 * The red dot at the top right of a label whose control needs attention. The label stands in a positioned element;
 * the ring has the colour of the surface behind it.
 */
export function AlertDot({ ringColor }: { ringColor: CSSProperties['color'] }) {
  return <span aria-hidden className={styles.dot} style={{ borderColor: ringColor }} />;
}
