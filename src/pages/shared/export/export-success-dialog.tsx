import { Check } from 'lucide-react';
import { useState } from 'react';
import { formatHomeRelativePath } from '#page-services/media/format-home-relative-path';
import { offeredBridge } from '#page-services/page-bridge';
import { AppDialog, AppDialogButton } from '#ui-kit/dialogs/app-dialog.tsx';
import { Tooltip } from '#ui-kit/menus/tooltip.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import styles from './export-success-dialog.module.css';

/** Saves the project and returns its path, or nothing if it wasn't saved. */
type SaveProject = () => Promise<string | null | undefined>;

interface ExportSuccessDialogProps {
  filePath?: string | null | undefined;
  /** Details after the title, such as "2x" and "PNG". */
  metaParts?: readonly string[];
  detail?: string | undefined;
  onSaveProject?: SaveProject | undefined;
  onClose: () => void;
}

export function ExportSuccessDialog({
  filePath,
  metaParts = [],
  detail,
  onSaveProject,
  onClose,
}: ExportSuccessDialogProps) {
  const reveal = (path: string) => {
    offeredBridge()
      .revealPath?.(path)
      .catch(() => {});
    onClose();
  };

  return (
    <AppDialog
      title={
        <>
          Export<span className={styles.meta}>{metaParts.map((part) => ` • ${part}`).join('')}</span>
        </>
      }
      description="Exported successfully."
      detail={detail}
      zIndex={stacking.exportSuccess}
      onClose={onClose}
      footer={
        <>
          {onSaveProject ? (
            <SaveProjectButton onSaveProject={onSaveProject} />
          ) : (
            <AppDialogButton tone="secondary" onClick={() => onClose()}>
              Close
            </AppDialogButton>
          )}
          {filePath && <AppDialogButton onClick={() => reveal(filePath)}>Open in Finder</AppDialogButton>}
        </>
      }
    />
  );
}

type SaveState = { phase: 'idle' | 'saving' } | { phase: 'saved'; path: string };

function SaveProjectButton({ onSaveProject }: { onSaveProject: SaveProject }) {
  const [state, setState] = useState<SaveState>({ phase: 'idle' });

  const save = async () => {
    setState({ phase: 'saving' });
    let path: string | null | undefined;
    try {
      path = await onSaveProject();
    } finally {
      setState(path ? { phase: 'saved', path } : { phase: 'idle' });
    }
  };

  if (state.phase === 'saved') {
    return (
      <Tooltip text={`Saved to ${formatHomeRelativePath(state.path)}`}>
        {/* The tooltip belongs to this wrapper, since a disabled button has no pointer events. */}
        <span className={styles.saved}>
          <AppDialogButton tone="secondary" disabled>
            <Check size={15} />
            Saved
          </AppDialogButton>
        </span>
      </Tooltip>
    );
  }
  return (
    <AppDialogButton tone="secondary" disabled={state.phase === 'saving'} onClick={save}>
      {state.phase === 'saving' ? 'Saving...' : 'Save project'}
    </AppDialogButton>
  );
}
