import { useEffect, useState } from 'react';
import styles from './shortcut-keys.module.css';

const DIGITS = [5, 4, 3, 2, 1];
const ROLL_MS = 2000;
const KEY_TOP = 49.7;
const KEY_DISTANCE = 74.55;
/** Opacity of a digit, by its distance from the current one. */
const OPACITIES = [1, 0.25];

/** Animated picture of the Command and Shift keys with changing digits. */
export function ShortcutKeysIllustration() {
  const [index, setIndex] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setIndex((current) => (current + 1) % DIGITS.length), ROLL_MS);
    return () => clearInterval(timer);
  }, []);

  const key = (glyph: string | number, column: number, offset = 0) => (
    <span
      key={glyph}
      className={styles.largeKey}
      style={{
        gridColumn: column,
        translate: `0 ${KEY_TOP + offset * KEY_DISTANCE}px`,
        opacity: OPACITIES[Math.abs(offset)] ?? 0,
      }}
    >
      {glyph}
    </span>
  );
  return (
    <div className={styles.field} role="img" aria-label="Command Shift and number shortcuts">
      {key('⌘', 1)}
      {key('⇧', 2)}
      {DIGITS.map((digit, position) => key(digit, 3, position - index))}
    </div>
  );
}
