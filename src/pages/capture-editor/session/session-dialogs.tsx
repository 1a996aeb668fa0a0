/*
 * Renders whichever dialog the session's dialog store currently holds, so at most one is open at a
 * time. Questions report back through the `answer` function carried by the dialog itself, and
 * plain error messages are closed through the session. The component keeps no state of its own: a
 * dialog disappears when the store changes.
 */
import { useStore } from '#page-services/store';
import { ConfirmDialog } from '#ui-kit/dialogs/confirm-dialog.tsx';
import { InfoDialog } from '#ui-kit/dialogs/info-dialog.tsx';
import { UnsavedChangesDialog } from '#ui-kit/dialogs/unsaved-changes-dialog.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import type { CaptureSession } from './capture-session';

/** Texts of the questions about closing although edits would be lost. */
const UNSAVED_EDITS_QUESTIONS = {
  'close-unsaved': {
    title: "Couldn't save your edits",
    description:
      "Your latest edits couldn't be written to disk. Check whether the screenshot was moved or renamed, free disk space and folder permissions, then try closing the editor again.",
  },
  'close-without-project': {
    title: "Your edits aren't in the project",
    description:
      "What you edited after saving the project couldn't be written to it. Check whether the project was moved or renamed, free disk space and folder permissions, then try closing the editor again.",
  },
  'close-beside-newer': {
    title: "Your edits aren't in the project",
    description:
      'The project was changed elsewhere, and you have kept that version. To keep your edits, too, go back to the editor and save them as another project.',
  },
};

/** Questions and errors about saving and closing. */
export function SessionDialogs({ session }: { session: CaptureSession }) {
  const dialog = useStore(session.dialogs, (state) => state.dialog);
  switch (dialog?.kind) {
    // In every question, `true` means to go on and lose the edits, and `false` means to stay in
    // the editor.
    case 'unsaved-changes':
      return (
        <UnsavedChangesDialog
          kind="capture"
          onDiscard={() => dialog.answer(true)}
          onCancel={() => dialog.answer(false)}
        />
      );
    // These three kinds differ only in their texts. Each kind is also the key into
    // `UNSAVED_EDITS_QUESTIONS`, so a new kind needs both a case here and an entry there.
    case 'close-unsaved':
    case 'close-without-project':
    case 'close-beside-newer':
      return (
        <ConfirmDialog
          {...UNSAVED_EDITS_QUESTIONS[dialog.kind]}
          confirmLabel="Close Anyway"
          cancelLabel="Keep Editing"
          destructive
          zIndex={stacking.unsavedChanges}
          onConfirm={() => dialog.answer(true)}
          onCancel={() => dialog.answer(false)}
        />
      );
    // There is nothing to decide after a failure, so closing the message only dismisses it.
    // `dismissDialog` is handed over detached from the session and must therefore work without
    // `this`.
    case 'save-failed':
      return (
        <InfoDialog
          title="Couldn't save your edits"
          description="Your edits are still open in the editor, but they couldn't be written to disk. Check whether the screenshot was moved or renamed, free disk space and folder permissions."
          zIndex={stacking.unsavedChanges}
          onClose={session.dismissDialog}
        />
      );
    case 'replace-failed':
      return (
        <InfoDialog
          title="Couldn't replace original screenshot"
          description="The copied screenshot couldn't be saved to its original file. Check free disk space and folder permissions, then try closing the editor again."
          zIndex={stacking.unsavedChanges}
          onClose={session.dismissDialog}
        />
      );
    // Reached when no dialog is open, since `dialog?.kind` is then undefined.
    default:
      return null;
  }
}
