import { X } from 'lucide-react';
import { useRef } from 'react';
import type { ExportSettings } from '#contracts/export/export-scene';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { AppDialog } from '#ui-kit/dialogs/app-dialog.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import { describeExportSettings } from '../export-settings';
import styles from './export-dialogs.module.css';
import { ExportProgressBar } from './export-progress-bar';
import { hasGraphicsProcessor } from './has-graphics-processor';

interface ExportProgressDialogProps {
  settings: ExportSettings;
  /** Percent. */
  progress: number;
  secondsLeft: number;
  onCancel: () => void;
}

/** Only its cross cancels, and that doesn't start with the focus: no stray key throws a long export away. */
export function ExportProgressDialog({ settings, progress, secondsLeft, onCancel }: ExportProgressDialogProps) {
  const body = useRef<HTMLDivElement>(null);
  // Only a cancel gives the focus back to the editor. After any other end the next dialog takes it, and on its way it
  // would open the settings button's tooltip, which then catches the dialog's Escape.
  const isCancelled = useRef(false);
  const cancel = () => {
    isCancelled.current = true;
    onCancel();
  };
  const details = describeExportSettings(settings).map((part) => ` • ${part}`);
  return (
    <AppDialog
      label="Export progress"
      title={
        <>
          Export<span className={styles.meta}>{details.join('')}</span>
        </>
      }
      zIndex={stacking.exportProgress}
      // The whole window is blurred anew whenever the bar moves. In software, that takes a core from the export.
      backdropClassName={hasGraphicsProcessor() ? styles.blurred : undefined}
      initialFocus={body}
      returnsFocus={() => isCancelled.current}
    >
      <div ref={body} className={styles.progressBody} tabIndex={-1}>
        <Divider tone="soft" className={styles.divider} />
        <ExportProgressBar progress={progress} estimatedSeconds={secondsLeft} />
      </div>
      <IconButton aria-label="Cancel export" className={styles.cancel} size={28} chromeOpacity={0.6} onClick={cancel}>
        <X size={16} />
      </IconButton>
    </AppDialog>
  );
}
