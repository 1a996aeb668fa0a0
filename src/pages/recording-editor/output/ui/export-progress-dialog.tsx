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
  /** Progress in percent. */
  progress: number;
  secondsLeft: number;
  onCancel: () => void;
}

/**
 * Dialog with the progress of an export. Only its close button cancels, and it isn't focused at first, so that no
 * accidental key press discards a long export.
 */
export function ExportProgressDialog({ settings, progress, secondsLeft, onCancel }: ExportProgressDialogProps) {
  const body = useRef<HTMLDivElement>(null);
  // True once the user has cancelled the export. The focus then returns to the editor, and otherwise goes to the next
  // dialog.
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
      // Blurs the window only with a graphics processor. The blur is drawn again whenever the bar moves, which would
      // otherwise slow down the export.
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
