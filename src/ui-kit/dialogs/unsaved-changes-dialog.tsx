import type { ReactNode } from 'react';
import { stacking } from '../stacking';
import { ConfirmDialog } from './confirm-dialog';

interface UnsavedChangesDialogProps {
  /**
   * Kind of work that would be lost. A project gets a text of its own, since it may have been exported after its last
   * save.
   */
  kind: 'recording' | 'capture' | 'project';
  /** Further work that would be lost. */
  detail?: ReactNode;
  onDiscard: () => void;
  onCancel: () => void;
  zIndex?: number;
}

/** Asks before an editor with unsaved work closes. */
export function UnsavedChangesDialog({
  kind,
  detail,
  onDiscard,
  onCancel,
  zIndex = stacking.unsavedChanges,
}: UnsavedChangesDialogProps) {
  const description =
    kind === 'project'
      ? 'Your latest edits aren’t saved in the project. If you close now, they will be lost.'
      : `You haven’t saved or exported this ${kind}. If you close now, your edits will be lost.`;
  return (
    <ConfirmDialog
      title="Discard unsaved changes?"
      description={description}
      detail={detail}
      confirmLabel="Discard"
      cancelLabel="Keep Editing"
      destructive
      zIndex={zIndex}
      onConfirm={onDiscard}
      onCancel={onCancel}
    />
  );
}
