import type { Editor } from '../../editor/editor';
import type { EditorState } from '../../editor/editor-state';

/**
 * Calls back after one of the selected values has become another one. It waits for the command that changed it to
 * end, so the callback sees a whole state and may change it.
 */
export function followPieces(editor: Editor, select: (state: EditorState) => unknown[], callback: () => void): void {
  let seen = select(editor.getState());
  let isScheduled = false;
  editor.subscribe(() => {
    const values = select(editor.getState());
    if (values.every((value, index) => value === seen[index])) return;
    seen = values;
    if (isScheduled) return;
    isScheduled = true;
    queueMicrotask(() => {
      isScheduled = false;
      callback();
    });
  });
}
