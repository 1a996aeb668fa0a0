/*
 * Draws the list of keyboard shortcuts for area selection and lets the user hide it or unfold the
 * details for the arrow keys. The panel holds no state: whether it is unfolded arrives as a prop,
 * and clicks write to the overlay store. Hiding is also written to the app preferences. A pointer
 * press on the panel closes an open preset panel, and this happens before the click handlers run,
 * because pointerdown precedes click.
 */
import { ChevronDown, CircleX } from 'lucide-react';
import type { ReactNode } from 'react';
import { updateAppPreferences } from '#page-services/preferences/preferences-store';
import { Tooltip } from '#ui-kit/menus/tooltip.tsx';
import type { AreaOverlay } from '../area-overlay-store';
import styles from './area-shortcuts-panel.module.css';
import { Keycap } from './keycap';
import { closePresetPanel } from './preset-panel';

/**
 * Without a description, the second span is left out and the label stands alone.
 */
function Row({ keycap, label, description }: { keycap: ReactNode; label: string; description?: string }) {
  return (
    <li className={styles.row}>
      {keycap}
      <span>
        {label}
        {description && <span className={styles.description}>{description}</span>}
      </span>
    </li>
  );
}

/**
 * The overlay update doesn't wait for the preference, so slow storage can't delay the hiding. A
 * failed save is logged and not rolled back: the flag in the overlay stays false.
 */
function hide(overlay: AreaOverlay): void {
  overlay.update({ hasShortcutHelp: false });
  updateAppPreferences({ areaSelectionShortcutsDismissed: true }).catch((error) =>
    console.error('[area-select] The tips will be back next time', error),
  );
}

/** List of the keyboard shortcuts for the selection. */
export function AreaShortcutsPanel({ overlay, isExpanded }: { overlay: AreaOverlay; isExpanded: boolean }) {
  return (
    <section
      className={styles.panel}
      aria-label="Area selection shortcuts"
      onPointerDown={() => closePresetPanel(overlay)}
    >
      <Tooltip text="Hide tips">
        <button type="button" className={styles.hide} aria-label="Hide shortcuts" onClick={() => hide(overlay)}>
          <CircleX size={16} />
          Hide tips
        </button>
      </Tooltip>
      <ul className={styles.rows}>
        <Row keycap={<Keycap word="esc" />} label="Cancel" />
        <li>
          <button
            type="button"
            className={styles.toggle}
            aria-expanded={isExpanded}
            onClick={({ currentTarget }) => {
              // Writes the opposite of the rendered prop. The details appear once the parent
              // passes the new value back as isExpanded.
              overlay.update({ isShortcutHelpExpanded: !isExpanded });
              // Removes the focus, so that Enter confirms the selection again.
              currentTarget.blur();
            }}
          >
            <Keycap />
            Move selection
            <ChevronDown size={16} className={styles.chevron} />
          </button>
          {isExpanded && (
            <ul className={styles.details}>
              <Row keycap={<Keycap modifiers="⇧" />} label="Move selection by 10px" />
              <Row keycap={<Keycap modifiers="⌘" />} label="Trim selection" />
              <Row keycap={<Keycap modifiers="⌘⇧" />} label="Trim selection by 10px" />
            </ul>
          )}
        </li>
        <Row keycap={<Keycap word="enter" symbol="↩" />} label="Confirm selection" />
        <Row
          keycap={<Keycap word="command" symbol="⌘" />}
          label="Magnifying glass"
          description="used during dragging"
        />
      </ul>
    </section>
  );
}
