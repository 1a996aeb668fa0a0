import type { ReactNode } from 'react';
import { stacking } from '../stacking';
import { ConfirmDialog } from './confirm-dialog';

/** What isn't saved, by the kind of work. Each text stays true after an export that doesn't contain all of it. */
const DESCRIPTIONS = {
  recording: 'This version isn’t saved as a project or video. If you close now, it will be lost.',
  project: 'Your latest edits aren’t saved in this project. If you close now, it will stay without them.',
  capture: 'You haven’t saved or exported this version. If you close now, your edits will be lost.',
};

interface UnsavedChangesDialogProps {
  /** Kind of work that would be lost. */
  kind: keyof typeof DESCRIPTIONS;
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
  return (
    <ConfirmDialog
      title="Discard unsaved changes?"
      description={DESCRIPTIONS[kind]}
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
