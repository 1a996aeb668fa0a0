import './gate-panel.css';
import type { ReactNode } from 'react';
import { Logo } from './logo';

/** The one panel of a window that stands before the application: sign-in and onboarding. */
export function GatePanel({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="gate panel">
      <Logo size={52} />
      <h1>{title}</h1>
      {children}
    </section>
  );
}
