import { useEffect } from 'react';
import type { Editor } from '../editor/editor';
import { useView } from '../editor/use-editor-state';

/**
 * Whether the open settings belong to a text that was just added. Returns true only once, so that the text field takes
 * the focus.
 */
export function useHasNewText(editor: Editor): boolean {
  const hasNewText = useView(editor, (view) => view.hasNewText);
  useEffect(() => {
    if (hasNewText) editor.setView({ hasNewText: false });
  }, [editor, hasNewText]);
  return hasNewText;
}
