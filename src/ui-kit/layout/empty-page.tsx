import type { ReactNode } from 'react';
import { LumarekLogo } from '../icons/lumarek-logo';
import styles from './empty-page.module.css';

/** A whole window that has nothing to show yet, and says what it is for. */
export function EmptyPage({ title, children }: { title: string; children?: ReactNode }) {
  return (
    <section className={styles.page}>
      <LumarekLogo size={44} />
      <h1 className={styles.title}>{title}</h1>
      {children}
    </section>
  );
}
