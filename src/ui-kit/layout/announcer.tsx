import { createStore, useStore } from '#page-services/store';
import styles from './announcer.module.css';

const latest = createStore({ text: '', count: 0 });

/** Has VoiceOver read a result that others see. */
export const announce = (text: string): void => latest.setState({ text, count: latest.getState().count + 1 });

/** Where announcements are read from. It stays, since VoiceOver reads only what changes in a region that it knows. */
export function Announcer() {
  const { text, count } = useStore(latest, (whole) => whole);
  return (
    // An open dialog hides all else from VoiceOver, except what is marked as live.
    <div role="status" aria-live="polite" className={styles.status}>
      {/* A new element each time: the same words are read again. */}
      <span key={count}>{text}</span>
    </div>
  );
}
