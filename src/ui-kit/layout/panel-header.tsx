/*
 * Lays out a row with a leading button, the title and, if there is something to delete, a delete
 * button. It keeps no state; presses go to the parent's callbacks without the event.
 */
import { ChevronLeft, Trash2, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '../buttons/icon-button';
import { FieldLabel } from '../fields/field-label';
import styles from './panel-header.module.css';

export interface PanelHeaderProps {
  title: ReactNode;
  /** Number of selected items; shown if there are several. */
  count?: number | undefined;
  onClose: () => void;
  /**
   * If absent, a spacer takes the button's place and `deleteDisabled` has no effect.
   */
  onDelete?: (() => void) | undefined;
  deleteDisabled?: boolean;
  /**
   * Changes only the icon and its label. Both kinds call `onClose`, so the parent decides where
   * "back" leads.
   */
  leading?: 'close' | 'back';
}

/** Title row of an inspector panel. */
export function PanelHeader({
  title,
  count = 1,
  onClose,
  onDelete,
  deleteDisabled = false,
  leading = 'close',
}: PanelHeaderProps) {
  return (
    <header className={styles.header}>
      <IconButton aria-label={leading === 'back' ? 'Back' : 'Close'} chromeOpacity={0.6} onClick={() => onClose()}>
        {leading === 'back' ? <ChevronLeft size={20} /> : <X size={20} />}
      </IconButton>
      <span className={styles.title}>
        <FieldLabel className={styles.text}>{title}</FieldLabel>
        {count > 1 && <span className={styles.count}>{count}</span>}
      </span>
      {onDelete ? (
        <IconButton aria-label="Delete" chromeOpacity={0.6} disabled={deleteDisabled} onClick={() => onDelete()}>
          <Trash2 size={17} />
        </IconButton>
      ) : (
        <span className={styles.spacer} />
      )}
    </header>
  );
}
