import type { ReactNode } from 'react';
import styles from './dock-collapsible.module.css';

interface DockCollapsibleProps {
  expanded: boolean;
  /** Margins in pixels. A collapsed group has none. */
  marginLeft?: number;
  marginRight?: number;
  gap?: number;
  durationMs?: number;
  children: ReactNode;
}

/** A part of the bar that can be collapsed. Its neighbours move with the animation. */
export function DockCollapsible({
  expanded,
  marginLeft = 0,
  marginRight = 8,
  gap = 8,
  durationMs = 400,
  children,
}: DockCollapsibleProps) {
  const transitionDuration = `${durationMs}ms`;
  return (
    <div
      className={styles.group}
      inert={!expanded}
      style={{ transitionDuration, ...(expanded && { marginLeft, marginRight }) }}
    >
      <div className={styles.row} style={{ transitionDuration, gap }}>
        {children}
      </div>
    </div>
  );
}
