import { stacking } from '../stacking';
import { ConfirmDialog } from './confirm-dialog';

interface UnsavedChangesDialogProps {
  kind: 'recording' | 'capture';
  onDiscard: () => void;
  onCancel: () => void;
  zIndex?: number;
}

/** Asks before an editor's window is closed with work that is stored nowhere. */
export function UnsavedChangesDialog({
  kind,
  onDiscard,
  onCancel,
  zIndex = stacking.unsavedChanges,
}: UnsavedChangesDialogProps) {
  return (
    <ConfirmDialog
      title="Discard unsaved changes?"
      description={`You haven’t saved or exported this ${kind}. If you close now, your edits will be lost.`}
      confirmLabel="Discard"
      cancelLabel="Keep Editing"
      destructive
      zIndex={zIndex}
      onConfirm={onDiscard}
      onCancel={onCancel}
    />
  );
}
