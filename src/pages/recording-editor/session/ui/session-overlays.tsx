/*
 * Draws what the session lays over the editor: a recovery notice, the progress of playback
 * optimization, two developer overlays and the question about unsaved work. The session's overlay
 * store decides which notices and dialogs appear, and a field that is null hides its element.
 * Document and view add only the wording of the question and the switch for the developer
 * overlays. Answers and cancellation go back through callbacks, so nothing here keeps state of its
 * own.
 */
import { LoaderCircle } from 'lucide-react';
import { useStore } from '#page-services/store';
import { UnsavedChangesDialog } from '#ui-kit/dialogs/unsaved-changes-dialog.tsx';
import { Tooltip } from '#ui-kit/menus/tooltip.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import type { Editor } from '../../editor/editor';
import { useDocument, useView } from '../../editor/use-editor-state';
import type { EditorSession } from '../editor-session';
import { CaptureHud, FpsMeter } from './developer-overlays';
import styles from './session-overlays.module.css';

function ProxyStatus({ progress, onCancel }: { progress: number; onCancel: () => void }) {
  // Rounds once for both texts, so 0.426 reads as 43% in the tooltip and in the spoken label.
  const percent = Math.round(progress * 100);
  const label = `Optimizing playback for smoother scrubbing, ${percent} percent complete. Click to cancel.`;
  return (
    <div role="status" className={styles.proxy} style={{ zIndex: stacking.topBar }}>
      <Tooltip text={`Optimizing playback… ${percent}% (click to cancel)`}>
        <button type="button" aria-label={label} onClick={onCancel}>
          <LoaderCircle size={12} />
        </button>
      </Tooltip>
    </div>
  );
}

/** Notices and dialogs of the session, shown above the editor. */
export function SessionOverlays({ editor, session }: { editor: Editor; session: EditorSession }) {
  const { answerDiscard, deletesRecording, recoveryNotice, proxyProgress } = useStore(
    session.overlays,
    (overlays) => overlays,
  );
  // Without a project folder, the question speaks of a recording.
  const isProject = useDocument(editor, ({ projectDir }) => projectDir !== null);
  // Needs a development build as well as the preference, so the preference alone shows nothing in
  // production.
  const isDeveloping = useView(editor, ({ preferences }) => import.meta.env.DEV && preferences.exportShowDevSettings);

  return (
    <>
      {recoveryNotice && (
        <div role="status" className={styles.notice} style={{ zIndex: stacking.editorError }}>
          {recoveryNotice}
        </div>
      )}
      {proxyProgress && <ProxyStatus progress={proxyProgress.progress} onCancel={session.cancelProxyJobs} />}
      {isDeveloping && <FpsMeter />}
      {isDeveloping && <CaptureHud />}
      {answerDiscard && (
        <UnsavedChangesDialog
          kind={isProject && !deletesRecording ? 'project' : 'recording'}
          detail={deletesRecording && 'The recording itself will be deleted, too.'}
          onDiscard={() => answerDiscard(true)}
          onCancel={() => answerDiscard(false)}
        />
      )}
    </>
  );
}
