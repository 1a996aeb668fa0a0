import type { RecordingEditorLaunchPayload } from '#contracts/editing/editor-launch';
import { getPageBridge } from '#page-services/page-bridge';
import type { Editor } from '../editor/editor';
import { createEditHistory } from './history/edit-history';
import { loadRecording } from './launch/load-recording';
import { RECORDING_OPEN_ERROR } from './session-errors';

export type EditorSession = ReturnType<typeof createEditorSession>;

/** The life of the editor's project: how it is loaded, undone, kept safe, saved and closed. */
export function createEditorSession(editor: Editor) {
  const history = createEditHistory(editor);

  async function launch(): Promise<void> {
    const bridge = getPageBridge();
    bridge.onEditorCloseRequest(() => true);
    try {
      const text = await bridge.consumePendingEditorData();
      const payload: RecordingEditorLaunchPayload | null = text ? JSON.parse(text) : null;
      if (!payload || 'projectDir' in payload) return;
      const document = await loadRecording(editor.getDocument(), payload);
      editor.edit(() => document, { history: 'none' });
      history.restart();
    } catch (error) {
      console.error('Failed to open recording:', error);
      editor.setView({ error: RECORDING_OPEN_ERROR });
    } finally {
      editor.setView({ isOpeningMedia: false });
      void bridge.showEditorWindow();
    }
  }

  return { launch, undo: history.undo, redo: history.redo };
}
