/*
 * Lets the user choose how long a link stays online, for either renewing or restoring it. The mode
 * only selects the texts, and the caller's `onSubmit` does the actual work with the chosen number
 * of days.
 */
import { useState } from 'react';
import type { ShareExpiryDays } from '#contracts/sharing/share-job';
import { ErrorLine } from '#shared/sharing/access-fields.tsx';
import { SegmentedControl } from '#ui-kit/buttons/segmented-control.tsx';
import { AppDialog, AppDialogButton } from '#ui-kit/dialogs/app-dialog.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import type { LibraryActionResult } from '../data/library-state';
import { useSubmission } from './use-submission';

/**
 * `as const` keeps the values as the literal types 30 and 90 instead of number.
 */
const SHARE_EXPIRY_OPTIONS = [
  { value: 30, label: '30 days' },
  { value: 90, label: '90 days' },
] as const;

/**
 * Its keys are also the allowed modes of the dialog. The description of `renew` is explicitly
 * undefined, so that the property can be read for both modes.
 */
export const EXPIRY_TEXTS = {
  renew: { title: 'Renew link', confirm: 'Renew', description: undefined },
  restore: {
    title: 'Restore link',
    confirm: 'Restore',
    description: 'Restoring brings this link back online for the length you choose.',
  },
};

interface ShareExpiryDialogProps {
  mode: keyof typeof EXPIRY_TEXTS;
  onSubmit: (days: ShareExpiryDays) => Promise<LibraryActionResult>;
  onClose: () => void;
}

export function ShareExpiryDialog({ mode, onSubmit, onClose }: ShareExpiryDialogProps) {
  // Starts at 30 days each time the dialog is mounted. The choice is kept in state, so a failed
  // submission doesn't reset it while the dialog stays open.
  const [days, setDays] = useState<ShareExpiryDays>(30);
  const { submitting, error, submit } = useSubmission(onClose);
  const { title, description, confirm } = EXPIRY_TEXTS[mode];
  return (
    <AppDialog
      title={title}
      description={description}
      onClose={onClose}
      footer={
        <>
          <AppDialogButton tone="secondary" onClick={onClose}>
            Cancel
          </AppDialogButton>
          <AppDialogButton disabled={submitting} onClick={() => submit(onSubmit(days))}>
            {submitting ? 'Saving…' : confirm}
          </AppDialogButton>
        </>
      }
    >
      <FieldGroup>
        <SegmentedControl options={SHARE_EXPIRY_OPTIONS} value={days} onChange={setDays} />
        <ErrorLine>{error}</ErrorLine>
      </FieldGroup>
    </AppDialog>
  );
}
