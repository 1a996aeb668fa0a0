/*
 * Shows a notice until the launch promise settles, then either the editor with its dialogs or the
 * error message. The recovery notice stays mounted through that change.
 */
import { useEffect, useState } from 'react';
import { offeredBridge } from '#page-services/page-bridge';
import { CaptureEditor } from './capture-editor';
import styles from './capture-editor.module.css';
import type { CaptureSession } from './session/capture-session';
import { RecoveryNotice } from './session/recovery-notice';
import { SessionDialogs } from './session/session-dialogs';

function OpenScreenshot({ session }: { session: CaptureSession }) {
  // React calls what `start` returns when the session changes or the component unmounts.
  useEffect(() => session.start(), [session]);
  return (
    <>
      <CaptureEditor
        editor={session.editor}
        output={session.output}
        onKeepDrawingToolActiveChange={session.keepDrawingToolActive}
      />
      <SessionDialogs session={session} />
    </>
  );
}

/** Notice while no document is open. Allows the window to close at any time, because nothing can be lost. */
function NoScreenshot({ error }: { error: string | null }) {
  // Both handlers go with the notice when it unmounts, because the effects return what the
  // registration returns.
  useEffect(() => offeredBridge().onEditorCloseRequest?.(() => true), []);
  useEffect(() => offeredBridge().onCaptureEditorFlushRequest?.(() => {}), []);
  return (
    <div className={styles.notice} aria-busy={error === null}>
      {error && <p role="alert">{error}</p>}
    </div>
  );
}

export function CaptureEditorPage({ launching }: { launching: Promise<CaptureSession> }) {
  const [session, setSession] = useState<CaptureSession | null>(null);
  const [error, setError] = useState<string | null>(null);
  useEffect(() => {
    // Only an `Error` has a message to show; other rejection values get the general sentence.
    // Handling both outcomes in one `then` keeps a null session on failure, so the notice stays.
    launching.then(setSession, (failure) =>
      setError(failure instanceof Error ? failure.message : 'Failed to load screenshot.'),
    );
  }, [launching]);
  return (
    <>
      {session ? <OpenScreenshot session={session} /> : <NoScreenshot error={error} />}
      <RecoveryNotice />
    </>
  );
}
