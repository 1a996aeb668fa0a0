/*
 * Lets the user edit a name and submits it trimmed and normalized. The limit is checked on that
 * cleaned title instead of the raw text, so spaces at the ends don't count.
 */
import { useState } from 'react';
import { ErrorLine } from '#shared/sharing/access-fields.tsx';
import { AppDialog, AppDialogButton } from '#ui-kit/dialogs/app-dialog.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { TextField } from '#ui-kit/fields/text-field.tsx';
import type { LibraryActionResult } from '../data/library-state';
import { useSubmission } from './use-submission';

export const MAX_TITLE_LENGTH = 40;

interface RenameDialogProps {
  dialogTitle?: string;
  initialTitle: string;
  onSubmit: (title: string) => Promise<LibraryActionResult>;
  onClose: () => void;
}

export function RenameDialog({ dialogTitle = 'Rename share', initialTitle, onSubmit, onClose }: RenameDialogProps) {
  // Normalized like the title below, so that both lengths are comparable: an "e" with a separate
  // accent becomes one character.
  const currentTitle = initialTitle.normalize();
  const [text, setText] = useState(currentTitle);
  const { submitting, error, submit } = useSubmission(onClose);
  const title = text.trim().normalize();
  // A name that is already longer stays valid. With 55 characters now, up to 55 are accepted, and
  // with 12, up to 40.
  const maxLength = Math.max(MAX_TITLE_LENGTH, currentTitle.length);
  const isTooLong = title.length > maxLength;
  const canSave = title.length > 0 && !isTooLong && !submitting;
  // Checks `canSave` itself, because the Enter key calls it without the button. This also prevents
  // a second submission while one is running.
  const save = () => canSave && void submit(onSubmit(title));
  return (
    <AppDialog
      title={dialogTitle}
      onClose={onClose}
      footer={
        <>
          <AppDialogButton tone="secondary" onClick={onClose}>
            Cancel
          </AppDialogButton>
          <AppDialogButton disabled={!canSave} onClick={save}>
            {submitting ? 'Saving…' : 'Save'}
          </AppDialogButton>
        </>
      }
    >
      <FieldGroup>
        {/* Read-only instead of disabled, to keep the focus in case the name is rejected. */}
        <TextField
          aria-label="Name"
          value={text}
          readOnly={submitting}
          onFocus={({ target }) => target.select()}
          onChange={({ target }) => setText(target.value)}
          onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && save()}
        />
        <ErrorLine>{isTooLong ? `At most ${maxLength} characters. This name has ${title.length}.` : error}</ErrorLine>
      </FieldGroup>
    </AppDialog>
  );
}
