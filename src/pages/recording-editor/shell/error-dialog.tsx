import { InfoDialog } from '#ui-kit/dialogs/info-dialog.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import type { Editor } from '../editor/editor';
import { useView } from '../editor/use-editor-state';

export function ErrorDialog({ editor }: { editor: Editor }) {
  const error = useView(editor, (view) => view.error);
  if (!error) return null;
  return (
    <InfoDialog
      title={error.title}
      description={error.message}
      detail={error.detail}
      actionLabel={error.actionLabel}
      zIndex={stacking.editorError}
      onClose={() => editor.setView({ error: null })}
    />
  );
}
