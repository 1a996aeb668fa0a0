import styles from './dock-divider.module.css';

/** A short line between groups of buttons. */
export const DockDivider = () => <span className={styles.divider} />;
