import styles from './keycap.module.css';

interface KeycapProps {
  /** Text on the key. Without it, the arrow keys are shown. */
  word?: 'esc' | 'enter' | 'command';
  symbol?: string;
  /** Modifier keys to hold together with the arrow keys. */
  modifiers?: string;
}

/** Picture of a key on the keyboard. */
export function Keycap({ word, symbol, modifiers }: KeycapProps) {
  if (word) {
    return (
      <kbd className={styles.key} data-word={word}>
        <span className={styles.word}>{word}</span>
        {symbol && <span className={styles.symbol}>{symbol}</span>}
      </kbd>
    );
  }
  return (
    <kbd className={styles.key} data-wide={modifiers ? '' : undefined}>
      {modifiers && (
        <span className={styles.modifiers}>
          {modifiers} <span className={styles.plus}>+</span>
        </span>
      )}
      <span className={styles.arrows}>
        <span>↓←</span>
        <span>→↑</span>
      </span>
    </kbd>
  );
}
