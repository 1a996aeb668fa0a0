import { offeredBridge } from '#page-services/page-bridge';
import type { Editor } from '../editor/editor';
import type { EditorSession } from '../session/editor-session';
import { getTranscriptActions, NO_TRANSCRIPT_EDITS } from './transcript-actions';

/** Updates the transcript after undo, loading and saving. Returns a function that ends this. */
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

  /** Checks whether the speech model is installed. Another window may have downloaded it. */
  const checkSpeechModel = () =>
    void offeredBridge()
      .transcriptInstalled?.()
      .then((transcriptInstalled) => editor.setView({ transcriptInstalled }));

  const stops = [
    editor.subscribe(followEditor),
    editor.onEdit(({ previous, next }) => {
      // Closes the caption settings if Undo has hidden the captions.
      if (previous.showSubtitles && !next.showSubtitles) editor.setView({ captionSettingsOpen: false });
      // Deletes the corrections in all undo steps when the transcript changes. Undo doesn't restore transcripts, so it
      // must not restore their corrections, either.
      if (previous.transcriptData === next.transcriptData) return;
      const gone = { ...NO_TRANSCRIPT_EDITS, ...(!next.transcriptData && { showSubtitles: false }) };
      session.history.rewriteEntries((entry) => ({ ...entry, ...gone }));
    }),
    session.history.interceptUndoAndRedo(actions.cancelPendingCut),
    session.onSaved(actions.reportEditSummary),
    actions.abandonWork,
    () => removeEventListener('focus', checkSpeechModel),
    () => removeEventListener('pointerdown', actions.finishPendingCut, true),
  ];
  followEditor();
  checkSpeechModel();
  addEventListener('focus', checkSpeechModel);
  // Finishes an animated cut at each press, which may start a drag on the timeline. If the cut removed clips during the
  // drag, the drag would end.
  addEventListener('pointerdown', actions.finishPendingCut, true);

  return () => {
    for (const stop of stops) stop();
  };
}
