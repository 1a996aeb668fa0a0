import { type ReactNode, type Ref, useEffect, useState } from 'react';
import { DockTooltip, DockTooltipSimple } from '#shared/dock-tooltip/dock-tooltip.tsx';
import styles from './tool-dock.module.css';

const TOOLTIP_DELAY_MS = 500;

interface DockSlotProps {
  ref?: Ref<HTMLDivElement>;
  /** Null hides the tooltip, for example while an open menu takes its place. */
  tooltip: string | null;
  shortcut?: string | undefined;
  isActive: boolean;
  children: ReactNode;
}

function DelayedTooltip({ label, shortcut }: { label: string; shortcut: string | undefined }) {
  const [isDue, setDue] = useState(false);
  useEffect(() => {
    const timer = setTimeout(setDue, TOOLTIP_DELAY_MS, true);
    return () => clearTimeout(timer);
  }, []);
  if (!isDue) return null;
  return (
    <div className={styles.tooltipAnchor}>
      {shortcut ? (
        <DockTooltip label={label} left="50%" shortcut={shortcut} shortcutWidth={shortcut.length > 1 ? 36 : 28} />
      ) : (
        <DockTooltipSimple label={label} left="50%" />
      )}
    </div>
  );
}

/** Place in the dock for a button or a group, with a tile and a tooltip for pointer and keyboard. */
export function DockSlot({ ref, tooltip, shortcut, isActive, children }: DockSlotProps) {
  const [isPointedAt, setPointedAt] = useState(false);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the handlers only watch the buttons inside
    <div
      ref={ref}
      className={styles.slot}
      data-active={isActive ? '' : undefined}
      onPointerEnter={() => setPointedAt(true)}
      onPointerLeave={() => setPointedAt(false)}
      onPointerDown={() => setPointedAt(false)}
      onFocus={({ target }) => setPointedAt(target.matches(':focus-visible'))}
      onBlur={() => setPointedAt(false)}
    >
      {children}
      {isPointedAt && tooltip && <DelayedTooltip label={tooltip} shortcut={shortcut} />}
    </div>
  );
}
