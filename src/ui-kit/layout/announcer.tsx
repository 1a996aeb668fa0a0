import { createStore, useStore } from '#page-services/store';
import styles from './announcer.module.css';

const latest = createStore({ text: '', count: 0 });

/** Makes screen readers read a result that is visible on the screen. */
export const announce = (text: string): void => latest.setState({ text, count: latest.getState().count + 1 });

/**
 * The live region that screen readers follow. It must stay mounted, because they only read changes in a region that
 * they know.
 */
export function Announcer() {
  const { text, count } = useStore(latest, (whole) => whole);
  return (
    // `aria-live` keeps the region readable while a modal dialog hides everything else from VoiceOver.
    <div role="status" aria-live="polite" className={styles.status}>
      {/* Creates a new element for each result, so that equal texts are read again. */}
      <span key={count}>{text}</span>
    </div>
  );
}
