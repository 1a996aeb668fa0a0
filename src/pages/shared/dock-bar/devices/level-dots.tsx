import styles from './level-dots.module.css';

const DOTS = [0, 1, 2, 3, 4];

/** Shows the loudness of a microphone as dots. `level` is from 0 to 1. */
export function LevelDots({ level }: { level: number }) {
  return (
    <span className={styles.dots} aria-hidden>
      {DOTS.map((dot) => {
        const fill = Math.min(1, Math.max(0, DOTS.length * level - dot));
        return (
          <span key={dot} className={styles.dot} style={{ opacity: 0.14 + 0.76 * fill, scale: 0.82 + 0.18 * fill }} />
        );
      })}
    </span>
  );
}
