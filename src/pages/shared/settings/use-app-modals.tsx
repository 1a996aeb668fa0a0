/*
 * Keeps track of the open dialog and hands the caller `modal`, which it must render for a dialog
 * to appear. Settings start at the shortcuts category if there is a shortcut conflict.
 */
import { useState } from 'react';
import { useGlobalShortcutConflict } from '#page-services/preferences/use-global-shortcut-conflict';
import { AccountModal } from '../account/account-modal';
import { SettingsModal } from './settings-modal';

/** Returns the open settings or account dialog of an editor, and functions to open them. */
export function useAppModals() {
  // One value instead of two flags, so at most one dialog is open.
  const [open, setOpen] = useState<'settings' | 'account' | null>(null);
  const hasShortcutConflict = useGlobalShortcutConflict();
  const close = () => setOpen(null);
  return {
    hasShortcutConflict,
    openSettings: () => setOpen('settings'),
    openAccount: () => setOpen('account'),
    modal: (
      <>
        {open === 'settings' && (
          <SettingsModal initialCategory={hasShortcutConflict ? 'shortcuts' : 'general'} onClose={close} />
        )}
        {open === 'account' && <AccountModal onClose={close} />}
      </>
    ),
  };
}
