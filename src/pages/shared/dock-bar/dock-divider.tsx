/*
 * Renders an empty span that gets its look from the stylesheet.
 */
import styles from './dock-divider.module.css';

export const DockDivider = () => <span className={styles.divider} />;
