/*
 * Shows the state of a voiceover above the preview and passes the user's wish to stop back to the
 * caller. What is visible follows from the editor's state alone: the component never starts or
 * ends a recording itself, but it does clear a notice after a while.
 */
import { useEffect } from 'react';
import { listenForCancel } from '#ui-kit/pointer/pointer-drag.ts';
import type { Editor } from '../editor/editor';
import { isVoiceoverRecording } from '../editor/editor-state';
import { useEditorState, useView } from '../editor/use-editor-state';
import styles from './voiceover-overlays.module.css';

const NOTICE_MS = 8000;

interface VoiceoverOverlaysProps {
  editor: Editor;
  /**
   * Called both to cancel the countdown and to end the recording, so the caller has to tell the
   * two apart.
   */
  onStop(): void;
}

/** Countdown, stop button and notices of a voiceover, shown above the preview. */
export function VoiceoverOverlays({ editor, onStop }: VoiceoverOverlaysProps) {
  const count = useView(editor, ({ voiceover }) => (voiceover.phase === 'countdown' ? voiceover.count : null));
  const isRecording = useEditorState(editor, isVoiceoverRecording);
  const notice = useView(editor, (view) => view.voiceoverNotice);

  // The effect depends on this flag instead of the number, so the cancel listener stays in place
  // while the count goes from 3 to 1.
  const isCountingDown = count !== null;
  useEffect(() => {
    if (!isCountingDown) return;
    const listening = new AbortController();
    listenForCancel(onStop, listening.signal);
    return () => listening.abort();
  }, [isCountingDown, onStop]);

  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(() => editor.setView({ voiceoverNotice: null }), NOTICE_MS);
    // Without this, the timer of an earlier notice would remove a newer one too soon.
    return () => clearTimeout(timer);
  }, [editor, notice]);

  return (
    <div className={styles.layer}>
      {isCountingDown && (
        <span className={styles.countdown} role="timer" aria-live="assertive" aria-label="Voiceover countdown">
          {count}
        </span>
      )}
      {isRecording && (
        // biome-ignore lint/a11y/noAutofocus: stopping is the only action during a recording
        <button type="button" className={styles.stop} autoFocus onClick={() => onStop()}>
          <span className={styles.square} />
          Stop Voiceover Recording
        </button>
      )}
      {notice && (
        <p className={styles.notice} role="alert">
          {notice}
        </p>
      )}
    </div>
  );
}
