/*
 * Asks for confirmation of a destructive action and runs it. Confirming calls `onConfirm` and
 * passes its promise to `useSubmission`, whose state then drives the dialog: while submitting, the
 * confirm button is disabled and shows the busy label, and an error appears as the detail.
 */
import { ConfirmDialog } from '#ui-kit/dialogs/confirm-dialog.tsx';
import type { LibraryActionResult } from '../data/library-state';
import { useSubmission } from './use-submission';

interface DestructiveDialogProps {
  title: string;
  description: string;
  confirmLabel?: string;
  busyLabel?: string;
  onConfirm: () => Promise<LibraryActionResult>;
  onClose: () => void;
}

export function DestructiveDialog(props: DestructiveDialogProps) {
  const { title, description, confirmLabel = 'Delete', busyLabel = 'Deleting…', onConfirm, onClose } = props;
  const { submitting, error, submit } = useSubmission(onClose);
  return (
    <ConfirmDialog
      destructive
      title={title}
      description={description}
      detail={error}
      confirmLabel={submitting ? busyLabel : confirmLabel}
      disabled={submitting}
      onConfirm={() => submit(onConfirm())}
      onCancel={onClose}
    />
  );
}
