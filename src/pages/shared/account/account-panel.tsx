/*
 * Shows the picture and full name, then separate name fields and the email, and last the controls
 * for signing out and deleting the account. Data and actions come from one `useAccount` call, so a
 * name saved in the title also appears in the fields, and the other way round. Both ways of
 * renaming end in `saveNames`, which takes whichever names have changed.
 */
import { useState } from 'react';
import { MAX_NAME_LENGTH } from '#contracts/account/account';
import { EditableTitle } from '#ui-kit/fields/editable-title.tsx';
import { TextField } from '#ui-kit/fields/text-field.tsx';
import { SettingsRow, SettingsSection } from '../settings/settings-rows';
import styles from './account-panel.module.css';
import { AvatarButton } from './avatar-button';
import { DeleteAccountSection } from './delete-account-section';
import { ProfileNameInput } from './profile-name-input';
import { getAvatarInitials, splitFullName } from './shown-names';
import { useAccount } from './use-account';

function SignOutButton({ onSignOut }: { onSignOut: () => Promise<void> }) {
  const [isSigningOut, setSigningOut] = useState(false);
  async function signOut(): Promise<void> {
    // Disables the button while the request runs, so a second click can't start another sign-out.
    setSigningOut(true);
    await onSignOut();
    // Reached only if `onSignOut` resolves, as a rejection would leave the button disabled. The
    // `signOut` of `useAccount` turns a failed logout into a normal return, after which the button
    // can be used again.
    setSigningOut(false);
  }
  return (
    <button type="button" className={styles.danger} data-outlined disabled={isSigningOut} onClick={signOut}>
      {isSigningOut ? 'Signing out…' : 'Sign out'}
    </button>
  );
}

/**
 * The account settings. Their dialogs cover the positioned element `dialogContainer`, and don't open while it is null.
 */
export function AccountPanel({ dialogContainer }: { dialogContainer: HTMLElement | null }) {
  // `isLoggedIn` and `isSignedOut` are not opposites: both are false while there is no status,
  // that is, during loading or after a failed load. The name fields are then disabled, but the
  // sign-out and delete controls are still there. These go away once a status says that nobody is
  // signed in.
  const { hasArrived, isLoggedIn, isSignedOut, email, names, avatarDataUrl, showAvatar, saveNames, signOut } =
    useAccount();
  // The email is null during loading, after a failed load and when signed out, and all three read
  // the same here.
  const emailLine = email ?? 'Not signed in';
  return (
    <>
      <SettingsSection>
        <div className={styles.identity}>
          <AvatarButton
            dataUrl={avatarDataUrl}
            initials={getAvatarInitials(names)}
            disabled={!email}
            onChange={showAvatar}
            dialogContainer={dialogContainer}
          />
          <div className={styles.who}>
            <EditableTitle
              className={styles.name}
              value={`${names.firstName} ${names.lastName}`.trim()}
              identityKey={hasArrived ? 'loaded' : 'loading'}
              editable={email !== null}
              maxLength={MAX_NAME_LENGTH}
              onSave={(fullName) => saveNames(splitFullName(fullName))}
            />
            <p className={styles.email}>{emailLine}</p>
          </div>
        </div>
      </SettingsSection>
      <SettingsSection>
        <SettingsRow label="First name">
          <ProfileNameInput
            label="First name"
            disabled={!isLoggedIn}
            value={names.firstName}
            onSave={(firstName) => saveNames({ firstName })}
          />
        </SettingsRow>
        <SettingsRow label="Last name">
          <ProfileNameInput
            label="Last name"
            allowEmpty
            disabled={!isLoggedIn}
            value={names.lastName}
            onSave={(lastName) => saveNames({ lastName })}
          />
        </SettingsRow>
        <SettingsRow label="Email">
          <TextField className={styles.field} aria-label="Email" disabled value={emailLine} />
        </SettingsRow>
      </SettingsSection>
      {!isSignedOut && (
        <>
          <SettingsSection>
            <SettingsRow label="Sign out">
              <SignOutButton onSignOut={signOut} />
            </SettingsRow>
          </SettingsSection>
          <DeleteAccountSection dialogContainer={dialogContainer} onSignOut={signOut} />
        </>
      )}
    </>
  );
}
