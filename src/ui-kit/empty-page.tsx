import './empty-page.css';
import type { ReactNode } from 'react';
import { Logo } from './logo';

/** A whole window that has nothing to show yet, and says what it is for. */
export function EmptyPage({ title, children }: { title: string; children?: ReactNode }) {
  return (
    <section className="empty">
      <Logo size={44} />
      <h1>{title}</h1>
      {children}
    </section>
  );
}
