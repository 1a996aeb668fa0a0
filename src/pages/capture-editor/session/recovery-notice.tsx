/*
 * Subscribes once to the bridge's recovery notice, keeps the latest text in state and shows it as
 * a toast until a timer clears it.
 */
import { useEffect, useState } from 'react';
import { offeredBridge } from '#page-services/page-bridge';
import { PanelSurface } from '#ui-kit/layout/panel-surface.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import styles from '../capture-editor.module.css';

const NOTICE_SHOWN_MS = 8000;

/** Notice that only older edits could be recovered. It can arrive before the screenshot is open. */
export function RecoveryNotice() {
  // The text is wrapped in an object so that a repeated identical text still counts as a change
  // and restarts the full 8000 ms.
  const [notice, setNotice] = useState<{ text: string } | null>(null);
  useEffect(() => offeredBridge().onEditorRecoveryFallbackNotice?.((text) => setNotice({ text })), []);
  useEffect(() => {
    if (!notice) return;
    // The third argument is passed on, so this calls `setNotice(null)`.
    const timer = setTimeout(setNotice, NOTICE_SHOWN_MS, null);
    return () => clearTimeout(timer);
  }, [notice]);
  if (!notice) return null;
  return (
    <PanelSurface tone="floating" role="status" className={styles.toast} style={{ zIndex: stacking.editorError }}>
      {notice.text}
    </PanelSurface>
  );
}
