import { useEffect } from 'react';
import type { Editor } from '../editor/editor';
import { useView } from '../editor/use-editor-state';

/** Whether the text whose settings show was just added. It is no longer new once its field has taken the focus. */
export function useHasNewText(editor: Editor): boolean {
  const hasNewText = useView(editor, (view) => view.hasNewText);
  useEffect(() => {
    if (hasNewText) editor.setView({ hasNewText: false });
  }, [editor, hasNewText]);
  return hasNewText;
}
