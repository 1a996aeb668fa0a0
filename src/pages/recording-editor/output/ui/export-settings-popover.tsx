import { Popover } from '@base-ui/react/popover';
import { SlidersHorizontal } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { ModalShell } from '#ui-kit/dialogs/modal-shell.tsx';
import { useTriggerFocusReturn } from '#ui-kit/dialogs/use-focus-return.ts';
import { stacking } from '#ui-kit/stacking.ts';
import styles from './export-settings-popover.module.css';

interface ExportSettingsPopoverProps {
  resolution: string;
  /** Progress in percent, or null if no export is running. */
  progress: number | null;
  /** Disables starting an export, but not cancelling one. */
  disabled: boolean;
  /** Starts an export, or cancels the running one. */
  onToggleExport: () => void;
  isOpen: boolean;
  onOpenChange: (isOpen: boolean) => void;
  children: ReactNode;
}

/** The Export button, with a round button inside that opens the export settings. */
export function ExportSettingsPopover(props: ExportSettingsPopoverProps) {
  const { resolution, progress, disabled, onToggleExport, isOpen, onOpenChange, children } = props;
  const anchor = useRef<HTMLDivElement>(null);
  const { trigger, finalFocus } = useTriggerFocusReturn();
  const isExporting = progress !== null;

  return (
    <Popover.Root open={isOpen} onOpenChange={(open) => onOpenChange(open)}>
      <div
        ref={anchor}
        className={styles.control}
        data-export-trigger
        data-disabled={(disabled && !isExporting) || undefined}
      >
        <button type="button" className={styles.export} disabled={disabled && !isExporting} onClick={onToggleExport}>
          {isExporting ? 'Cancel' : 'Export'}
          <span className={styles.dot} />
          <span className={styles.detail}>{isExporting ? `${Math.round(progress)}%` : resolution}</span>
        </button>
        <Popover.Trigger
          ref={trigger}
          render={<IconButton title="Export settings" className={styles.settings} size={32} radius="50%" />}
        >
          <SlidersHorizontal size={16} />
        </Popover.Trigger>
      </div>
      <Popover.Portal>
        <Popover.Positioner anchor={anchor} align="end" sideOffset={8} style={{ zIndex: stacking.appMenu }}>
          {/* If the popover closes during an export, the focus must stay in the progress dialog. */}
          <Popover.Popup
            className={styles.popup}
            aria-label="Export settings"
            finalFocus={isExporting ? false : finalFocus}
          >
            <ModalShell
              className={styles.sheet}
              title="Export settings"
              closeLabel="Close export settings"
              onClose={() => onOpenChange(false)}
            >
              {children}
            </ModalShell>
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  );
}
