import type { ReactNode } from 'react';
import { LumarekLogo } from '../icons/lumarek-logo';
import styles from './gate-panel.module.css';
import { PanelSurface } from './panel-surface';

/** The one panel of a window that stands before the application: sign-in and onboarding. */
export function GatePanel({ title, children }: { title: string; children: ReactNode }) {
  return (
    <PanelSurface tone="floating" className={styles.panel}>
      <LumarekLogo size={52} />
      <h1 className={styles.title}>{title}</h1>
      {children}
    </PanelSurface>
  );
}
