import styles from './keycap.module.css';

interface KeycapProps {
  /** What stands on the key; without a word it is the group of arrow keys. */
  word?: 'esc' | 'enter' | 'command';
  symbol?: string;
  /** To be held with the arrow keys. */
  modifiers?: string;
}

/** A key as it lies on the keyboard. */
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
