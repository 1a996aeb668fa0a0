/*
 * Puts the account panel into a settings dialog, which Escape and the close button dismiss through
 * the same `onClose`.
 */
import { useState } from 'react';
import { type DialogPlacementProps, SettingsDialog, SettingsHeader, useEscape } from '../settings/settings-dialog';
import { AccountPanel } from './account-panel';
import styles from './account-panel.module.css';

export function AccountModal({
  onClose,
  maxWidth = 472,
  ...placement
}: DialogPlacementProps & { onClose: () => void }) {
  // Held in state and not in a ref object, so that the panel renders again once the dialog's
  // element exists. Until then it is null, and the panel's own dialogs have no place to open.
  const [panel, setPanel] = useState<HTMLElement | null>(null);
  useEscape(onClose);
  return (
    <SettingsDialog ref={setPanel} name="Account" maxWidth={maxWidth} onClose={onClose} {...placement}>
      <SettingsHeader closeLabel="Close account" onClose={onClose}>
        <h2 className={styles.title}>Account</h2>
      </SettingsHeader>
      <div className={styles.body}>
        <AccountPanel dialogContainer={panel} />
      </div>
    </SettingsDialog>
  );
}
