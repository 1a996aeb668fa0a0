/*
 * Asks the user to confirm that a share is disabled or deleted, blocks the button while the action
 * runs, and shows the error message if it fails.
 */
import { useState } from 'react';
import { ConfirmDialog } from '#ui-kit/dialogs/confirm-dialog.tsx';
import type { LinkAction } from './share-controller';

const TEXTS = {
  disable: {
    title: 'Disable this share?',
    description: 'Viewers immediately lose access. You can restore it within 7 days.',
    confirmLabel: 'Disable',
    busyLabel: 'Disabling...',
  },
  delete: {
    title: 'Delete this share permanently?',
    description: "This can't be undone. The video and its link are removed for good.",
    confirmLabel: 'Delete',
    busyLabel: 'Deleting...',
  },
};

interface LinkActionDialogProps {
  action: LinkAction;
  /** Runs the confirmed action. Returns an error message, or null after a success. */
  onConfirm: () => Promise<string | null>;
  onCancel: () => void;
}

export function LinkActionDialog({ action, onConfirm, onCancel }: LinkActionDialogProps) {
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // The action is the key of its texts, so another kind of `LinkAction` needs an entry in `TEXTS`
  // as well.
  const { title, description, confirmLabel, busyLabel } = TEXTS[action];

  async function confirm(): Promise<void> {
    setBusy(true);
    // Removes the message of an earlier attempt, which would otherwise stay visible during the new
    // one.
    setError(null);
    // Null leaves the dialog without a message. It doesn't close itself after a success, so that
    // is up to the component that shows it.
    setError(await onConfirm());
    setBusy(false);
  }

  return (
    <ConfirmDialog
      destructive
      title={title}
      description={description}
      detail={error}
      confirmLabel={isBusy ? busyLabel : confirmLabel}
      disabled={isBusy}
      onConfirm={confirm}
      onCancel={onCancel}
    />
  );
}
