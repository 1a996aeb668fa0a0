import { offeredBridge } from '#page-services/page-bridge';
import type { Editor } from '../editor/editor';
import type { EditorSession } from '../session/editor-session';
import { getTranscriptActions, NO_TRANSCRIPT_EDITS } from './transcript-actions';

/** Ties the transcript to the rest of the editor: Undo, loading and saving. Gives the function that ends this. */
export function followTranscript(editor: Editor, session: Pick<EditorSession, 'history' | 'onSaved'>): () => void {
  const actions = getTranscriptActions(editor);
  let { loadGeneration } = editor.getView();

  function followEditor(): void {
    if (editor.getView().loadGeneration !== loadGeneration) {
      loadGeneration = editor.getView().loadGeneration;
      actions.abandonWork();
    }
    const { document, view } = editor.getState();
    if (view.autoTranscriptGeneration === view.loadGeneration && document.hasRecordedAudio) {
      editor.setView({ autoTranscriptGeneration: null });
      void actions.generate();
    }
  }

  /** Another window may download the model meanwhile. */
  const findModel = () =>
    void offeredBridge()
      .transcriptInstalled?.()
      .then((transcriptInstalled) => editor.setView({ transcriptInstalled }));

  const stops = [
    editor.subscribe(followEditor),
    editor.onEdit(({ previous, next }) => {
      // Undo can take the captions away while their settings are open.
      if (previous.showSubtitles && !next.showSubtitles) editor.setView({ captionSettingsOpen: false });
      // Undo leaves the transcript itself alone, so it must not bring the corrections of an earlier one back.
      if (previous.transcriptData === next.transcriptData) return;
      const gone = { ...NO_TRANSCRIPT_EDITS, ...(!next.transcriptData && { showSubtitles: false }) };
      session.history.rewriteEntries((entry) => ({ ...entry, ...gone }));
    }),
    session.history.interceptSteps(actions.cancelPendingCut),
    session.onSaved(actions.reportEditSummary),
    actions.abandonWork,
    () => removeEventListener('focus', findModel),
    () => removeEventListener('pointerdown', actions.finishPendingCut, true),
  ];
  followEditor();
  findModel();
  addEventListener('focus', findModel);
  // A press may start a drag on the timeline. Clips that the cut removes during the drag would end it.
  addEventListener('pointerdown', actions.finishPendingCut, true);

  return () => {
    for (const stop of stops) stop();
  };
}
