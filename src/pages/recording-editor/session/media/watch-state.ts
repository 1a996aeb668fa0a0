import type { Editor } from '../../editor/editor';
import type { EditorState } from '../../editor/editor-state';

/**
 * Calls back when one of the selected values has changed. The callback runs after the current command, so it sees a
 * consistent state and may change the state itself.
 */
export function watchState(editor: Editor, select: (state: EditorState) => unknown[], callback: () => void): void {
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
