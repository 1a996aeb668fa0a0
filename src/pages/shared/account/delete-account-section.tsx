/*
 * Deletes the account once the user has confirmed it. A single `deletion` value drives the
 * section: it goes from idle to asking to deleting, and then back to idle or to failed. The
 * question is shown while asking and deleting and the error when failed, so the two never appear
 * together.
 */
import { useState } from 'react';
import { getPageBridge } from '#page-services/page-bridge';
import { ConfirmDialog } from '#ui-kit/dialogs/confirm-dialog.tsx';
import { SettingsRow, SettingsSection } from '../settings/settings-rows';
import styles from './account-panel.module.css';

/**
 * Shown when the call rejects or its answer has no message.
 */
const NOT_DELETED = 'Could not delete your account. Please try again.';

/**
 * The message belongs to the failed phase alone, so leaving that phase also drops the old error.
 */
type Deletion = { phase: 'idle' | 'asking' | 'deleting' } | { phase: 'failed'; message: string };

interface DeleteAccountSectionProps {
  dialogContainer: HTMLElement | null;
  /** Signs the user out. Must not reject. */
  onSignOut: () => Promise<void>;
}

export function DeleteAccountSection({ dialogContainer, onSignOut }: DeleteAccountSectionProps) {
  const [deletion, setDeletion] = useState<Deletion>({ phase: 'idle' });
  // The question stays open during the deletion, with its controls and the row's button disabled.
  const isDeleting = deletion.phase === 'deleting';

  async function deleteAccount(): Promise<void> {
    setDeletion({ phase: 'deleting' });
    const result = await getPageBridge()
      .authDeleteAccount()
      .catch(() => null);
    // A rejected call arrives as null and is handled like a refusal. Returning here skips the
    // sign-out, so the user stays signed in and can ask again.
    if (!result?.ok) return setDeletion({ phase: 'failed', message: result?.message || NOT_DELETED });
    // Signs the user out. The account is deleted even if this fails, and the user can still use the "Sign out" button.
    await onSignOut();
    // Closes the question. If `onSignOut` rejected, this would be skipped and the question would
    // stay at "Deleting…".
    setDeletion({ phase: 'idle' });
  }

  return (
    <SettingsSection title="Danger zone">
      <SettingsRow label="Delete account" description="Permanently delete your account and associated cloud data">
        <button
          type="button"
          className={styles.danger}
          disabled={isDeleting}
          onClick={() => setDeletion({ phase: 'asking' })}
        >
          Delete account
        </button>
      </SettingsRow>
      {deletion.phase === 'failed' && (
        <p role="alert" className={styles.error}>
          {deletion.message}
        </p>
      )}
      {(deletion.phase === 'asking' || isDeleting) && (
        <ConfirmDialog
          destructive
          title="Delete your account?"
          description="This permanently deletes your Lumarek account, synced presets, and usage data. Projects saved on this Mac are not deleted."
          detail="This action cannot be undone."
          confirmLabel={isDeleting ? 'Deleting…' : 'Delete account'}
          cancelLabel="Keep account"
          disabled={isDeleting}
          container={dialogContainer}
          onConfirm={deleteAccount}
          onCancel={() => setDeletion({ phase: 'idle' })}
        />
      )}
    </SettingsSection>
  );
}
