import { useEffect } from 'react';
import type { Editor } from '../editor/editor';
import { useView } from '../editor/use-editor-state';

/** Whether the text in the settings was just added. Returns true only once, so that its field takes the focus. */
export function useHasNewText(editor: Editor): boolean {
  const hasNewText = useView(editor, (view) => view.hasNewText);
  useEffect(() => {
    if (hasNewText) editor.setView({ hasNewText: false });
  }, [editor, hasNewText]);
  return hasNewText;
}
