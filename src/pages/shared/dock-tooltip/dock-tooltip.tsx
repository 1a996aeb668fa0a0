import { type CSSProperties, useCallback, useEffect, useRef, useState } from 'react';
import { stacking } from '#ui-kit/stacking.ts';
import styles from './dock-tooltip.module.css';

interface DockTooltipSimpleProps {
  label: string;
  /** CSS `left` of the tooltip's centre, relative to the row of buttons. */
  left: CSSProperties['left'];
}

interface DockTooltipProps extends DockTooltipSimpleProps {
  shortcut: string;
  /** Width of the shortcut badge in pixels. */
  shortcutWidth?: number;
}

/** Tooltip above the dock with a button's name and shortcut. */
export function DockTooltip({ label, left, shortcut, shortcutWidth = 28 }: DockTooltipProps) {
  return (
    <div role="tooltip" className={styles.tooltip} style={{ left, zIndex: stacking.dockTooltip }}>
      {label}
      <kbd className={styles.shortcut} style={{ width: shortcutWidth }}>
        {shortcut}
      </kbd>
    </div>
  );
}

/** Tooltip for a button without a shortcut. */
export function DockTooltipSimple({ label, left }: DockTooltipSimpleProps) {
  return (
    <div role="tooltip" className={styles.tooltip} style={{ left, zIndex: stacking.dockTooltip }}>
      {label}
    </div>
  );
}

const SHOW_DELAY_MS = 700;
const HIDE_DELAY_MS = 100;

/** Manages one tooltip for a row of buttons. It appears after a delay, then follows the pointer immediately. */
export function useDockTooltipGroup() {
  const [visibleId, setVisibleId] = useState<string | null>(null);
  const shown = useRef<string | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const show = useCallback((id: string | null) => {
    clearTimeout(timer.current);
    shown.current = id;
    setVisibleId(id);
  }, []);

  const showAfter = useCallback(
    (delayMs: number, id: string | null) => {
      clearTimeout(timer.current);
      timer.current = setTimeout(show, delayMs, id);
    },
    [show],
  );

  useEffect(() => () => clearTimeout(timer.current), []);

  const handleMouseEnter = useCallback(
    (id: string) => (shown.current === null ? showAfter(SHOW_DELAY_MS, id) : show(id)),
    [show, showAfter],
  );
  const handleMouseLeave = useCallback(() => showAfter(HIDE_DELAY_MS, null), [showAfter]);
  const clearTooltip = useCallback(() => show(null), [show]);

  return { visibleId, handleMouseEnter, handleMouseLeave, clearTooltip };
}
