/*
 * Shows a failed export or share as an alert with its details, which the user can copy or report.
 * `useCopy` holds the text and the short-lived label of the copy button, and the report button
 * uses the same copy function before it opens the feedback page.
 */
import { clsx } from 'clsx';
import { useEffect, useRef, useState } from 'react';
import type { AppUiError } from '#page-services/app-ui-error';
import { copyTextToClipboard } from '#page-services/window/copy-text-to-clipboard';
import { FEEDBACK_URL, openExternalLink } from '#page-services/window/external-links';
import { AppDialog, AppDialogButton } from '#ui-kit/dialogs/app-dialog.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import styles from './export-dialogs.module.css';

const COPIED = { label: 'Copied', shownMs: 1600 };
const FAILED = { label: 'Failed', shownMs: 2000 };

/**
 * The label shows the result for a moment and then returns to "Copy".
 */
function useCopy(text: string) {
  const [result, setResult] = useState<typeof COPIED | null>(null);
  useEffect(() => {
    if (!result) return;
    const timer = setTimeout(() => setResult(null), result.shownMs);
    // Clears the old timer when a new result arrives or the dialog closes, so it can't reset a
    // newer label early.
    return () => clearTimeout(timer);
  }, [result]);
  // The spread makes a new object each time, so a repeated click restarts the timer. Both outcomes
  // are handled, so the feedback page opens even if copying failed.
  const copy = () =>
    copyTextToClipboard(text).then(
      () => setResult({ ...COPIED }),
      () => setResult({ ...FAILED }),
    );
  return { copy, copyLabel: result?.label ?? 'Copy' };
}

export function ExportErrorDialog({ error, onClose }: { error: AppUiError; onClose: () => void }) {
  // A detail of mere spaces counts as none, and the message takes its place.
  const detail = error.detail?.trim() || error.message;
  const { copy, copyLabel } = useCopy([error.title, error.message, detail].filter(Boolean).join('\n'));
  // Gets the focus first, so that pressing Enter closes the dialog and doesn't open the feedback
  // page.
  const continueButton = useRef<HTMLButtonElement>(null);

  return (
    <AppDialog
      isAlert
      title="An error occurred"
      description={error.message}
      width={448}
      zIndex={stacking.exportError}
      backdropClassName={clsx(styles.blurred, styles.dark)}
      initialFocus={continueButton}
    >
      <div className={styles.errorBody}>
        <div className={styles.actions}>
          <AppDialogButton onClick={() => copy().then(() => openExternalLink(FEEDBACK_URL))}>
            Report Error
          </AppDialogButton>
          <AppDialogButton ref={continueButton} tone="secondary" onClick={onClose}>
            Continue
          </AppDialogButton>
        </div>
        <Divider tone="soft" className={styles.divider} />
        <div className={styles.details}>
          <pre className={styles.detailText}>{detail}</pre>
          <button type="button" className={styles.copy} aria-live="polite" onClick={copy}>
            {copyLabel}
          </button>
        </div>
      </div>
    </AppDialog>
  );
}
