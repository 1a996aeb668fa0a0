import type { ReactNode } from 'react';
import styles from './facts-list.module.css';

/** Names with their values. A fact without a value is left out. */
export function FactsList({ facts }: { facts: Record<string, ReactNode> }) {
  return (
    <dl className={styles.list}>
      {Object.entries(facts).map(
        ([name, value]) =>
          value && (
            <div key={name}>
              <dt className={styles.name}>{name}</dt>
              <dd className={styles.value}>{value}</dd>
            </div>
          ),
      )}
    </dl>
  );
}
