import { type CSSProperties, useCallback, useEffect, useRef, useState } from 'react';
import { stacking } from '#ui-kit/stacking.ts';
import styles from './dock-tooltip.module.css';

interface DockTooltipSimpleProps {
  label: string;
  /** Where its middle stands along the row of buttons, which is a positioned element. */
  left: CSSProperties['left'];
}

interface DockTooltipProps extends DockTooltipSimpleProps {
  shortcut: string;
  /** Width of the shortcut's badge in page pixels. */
  shortcutWidth?: number;
}

/** Names a dock's button and its shortcut, above the row of buttons. */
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

/** Names a dock's button that has no shortcut. */
export function DockTooltipSimple({ label, left }: DockTooltipSimpleProps) {
  return (
    <div role="tooltip" className={styles.tooltip} style={{ left, zIndex: stacking.dockTooltip }}>
      {label}
    </div>
  );
}

const SHOW_DELAY_MS = 700;
const HIDE_DELAY_MS = 100;

/** One tooltip for a row of buttons: the first waits a moment, then it follows the pointer along the row at once. */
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
