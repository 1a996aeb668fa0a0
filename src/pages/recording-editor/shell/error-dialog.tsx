/*
 * Shows the error in the editor's view state as a dialog, and renders nothing while there is none.
 * The component keeps no open state of its own: closing calls the session's dismissError, and the
 * dialog disappears once the hook returns no error.
 */
import { InfoDialog } from '#ui-kit/dialogs/info-dialog.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import type { Editor } from '../editor/editor';
import { useView } from '../editor/use-editor-state';
import type { EditorSession } from '../session/editor-session';
import { useStableDuringQuestion } from '../session/ui/use-stable-during-question';

interface ErrorDialogProps {
  editor: Editor;
  session: Pick<EditorSession, 'overlays' | 'dismissError'>;
}

export function ErrorDialog({ editor, session }: ErrorDialogProps) {
  const error = useStableDuringQuestion(
    session,
    useView(editor, (view) => view.error),
  );
  if (!error) return null;
  return (
    <InfoDialog
      title={error.title}
      description={error.message}
      detail={error.detail}
      actionLabel={error.actionLabel}
      zIndex={stacking.editorError}
      onClose={session.dismissError}
    />
  );
}
