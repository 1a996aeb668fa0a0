/** Handles requests of the account panel. */
import { app, dialog, type WebContents } from 'electron';
import { type AccountResult, type AuthStatus, MAX_NAME_LENGTH, type ProfileNames } from '#contracts/account/account';
import { isJsonObject } from '#contracts/base/json';
import { messageOf } from '#contracts/base/message-of';
import { services } from '../../services';
import { registerIpc } from '../../shell/ipc/register-ipc';
import { dropActivePresetCacheStore } from '../../shell/preferences/preset-cache-service';
import { deletePresetCacheForUser } from '../../shell/preferences/preset-cache-store';
import { showInFront } from '../../shell/windows/show-in-front';
import { UnreachableError } from '../../unreachable-error';
import type { AccountGate } from '../account-gate';
import { callBackend, messageOfAnswer } from '../call-backend';
import { AVATAR_EXTENSIONS, deleteAvatarForUser, loadAvatarDataUrl, saveAvatarForUser } from './avatar-store';

const SESSION_ENDED = 'Your session is no longer valid. Sign in and try again.';
const UNREACHABLE = 'Could not reach the account service. Check your connection and try again.';
const NAME_NOT_UPDATED = 'Could not update your name. Please try again.';
const NOT_DELETED = 'Could not delete your account. Please try again.';

/**
 * The constant type keeps `ok` as the literal false, so that callers can tell a refusal from a
 * success by that field.
 */
const refusal = (message: string) => ({ ok: false, message }) as const;
const userData = () => app.getPath('userData');

/**
 * Email and names come from the session even if it isn't verified, and are null without one. The
 * avatar is read from disk only for a verified session.
 */
function getStatus(gate: AccountGate): AuthStatus {
  const { session } = gate;
  const loggedIn = gate.hasVerifiedActiveSession();
  return {
    loggedIn,
    email: session?.email ?? null,
    firstName: session?.first_name ?? null,
    lastName: session?.last_name ?? null,
    avatarDataUrl: loggedIn && session?.user_id ? loadAvatarDataUrl(userData(), session.user_id) : null,
  };
}

/**
 * Changes the name on the backend first and in the local session only after the backend has
 * accepted it. Invalid names are refused before anything is sent.
 */
async function updateProfile(gate: AccountGate, updates: unknown): Promise<AccountResult<ProfileNames>> {
  gate.requireVerifiedActiveSession();
  const accessToken = gate.session?.access_token;
  if (!accessToken) return refusal(SESSION_ENDED);
  // The page's input has no checked type. Anything but a string reads as empty, so a missing first
  // name is refused, while a missing last name clears the stored one.
  const readName = (key: keyof ProfileNames) =>
    isJsonObject(updates) && typeof updates[key] === 'string' ? updates[key].trim() : '';
  const [firstName, lastName] = [readName('firstName'), readName('lastName')];
  if (!firstName || firstName.length > MAX_NAME_LENGTH) {
    return refusal(`First name must be between 1 and ${MAX_NAME_LENGTH} characters.`);
  }
  if (lastName.length > MAX_NAME_LENGTH) return refusal(`Last name must be at most ${MAX_NAME_LENGTH} characters.`);

  // Must be taken before the request, because the user can sign out or change accounts while it
  // runs.
  const isSameSignIn = gate.watchGeneration();
  try {
    // " Ada " and "" give the full name "Ada", without a space at the end.
    const data = { first_name: firstName, last_name: lastName, full_name: `${firstName} ${lastName}`.trim() };
    const { isOk, answer } = await callBackend(accessToken, 'PUT', '/auth/v1/user', { data });
    if (!isOk) return refusal(messageOfAnswer(answer) ?? NAME_NOT_UPDATED);
    // After a change of sign-in the answer is still a success, since the backend has stored the
    // name, but the present session is left alone.
    if (isSameSignIn()) gate.setNames(firstName, lastName);
    return { ok: true, firstName, lastName };
  } catch (error) {
    console.error('[auth] profile update failed:', error);
    return refusal(error instanceof UnreachableError ? UNREACHABLE : NAME_NOT_UPDATED);
  }
}

/**
 * Lets the user pick a picture and stores it. Closing the dialog gives `canceled` without a
 * message, so the page can tell it from an error.
 */
async function chooseAvatar(gate: AccountGate, sender: WebContents) {
  // Read before the dialog opens, so the picture belongs to the account that asked for it, even if
  // the sign-in changes while the dialog is open.
  const userId = gate.getVerifiedUserId();
  const { canceled, filePaths } = await showInFront(
    () =>
      dialog.showOpenDialog({
        properties: ['openFile'],
        filters: [{ name: 'Images', extensions: AVATAR_EXTENSIONS }],
      }),
    sender,
  );
  const [filePath] = filePaths;
  if (canceled || !filePath) return { ok: false, canceled: true } as const;
  try {
    return { ok: true, avatarDataUrl: saveAvatarForUser(userData(), userId, filePath) } as const;
  } catch (error) {
    // The errors that saveAvatarForUser throws for a wrong type, size or content are worded for
    // the user, so their text is passed on.
    return refusal(messageOf(error) || 'Could not set that image as your avatar.');
  }
}

/**
 * Failures are only logged, because the account is already deleted on the backend and the page
 * must still learn of that.
 */
async function removeLocalCaches(userId: string): Promise<void> {
  try {
    deletePresetCacheForUser(userData(), userId);
    deleteAvatarForUser(userData(), userId);
    await services.sharing.clearShareThumbnailCache(userId);
  } catch (error) {
    console.warn('[auth] deleted account but could not remove local caches:', error);
  }
  // Stands after the catch, so the cache store in use is dropped even if deleting the files
  // failed.
  dropActivePresetCacheStore();
}

/** Deletes the account, and its caches on this machine. The session stays until the page signs out. */
async function deleteAccount(gate: AccountGate): Promise<AccountResult> {
  // The id is read before the request, and names the caches to remove once the backend has
  // confirmed.
  const userId = gate.getVerifiedUserId();
  const accessToken = gate.session?.access_token;
  if (!accessToken) return refusal(SESSION_ENDED);
  try {
    const { isOk, answer } = await callBackend(accessToken, 'POST', '/functions/v1/delete-account', {});
    // Requires the boolean true besides a successful status. An answer such as {"deleted":"true"}
    // counts as a refusal, and the local caches stay.
    if (!isOk || answer.deleted !== true)
      return refusal(typeof answer.message === 'string' ? answer.message : NOT_DELETED);
  } catch (error) {
    console.error('[auth] account deletion failed:', error);
    return refusal(error instanceof UnreachableError ? UNREACHABLE : NOT_DELETED);
  }
  // Runs only after the confirmation, so a refused or failed deletion costs the user nothing on
  // this machine.
  await removeLocalCaches(userId);
  return { ok: true };
}

/**
 * Binds every request to the same gate. The handlers read its session when a request arrives, so
 * they follow later sign-ins without being registered again.
 */
export function registerAccountRequests(gate: AccountGate): void {
  registerIpc('auth:get-status', () => getStatus(gate));
  registerIpc('auth:update-profile', (_event, updates) => updateProfile(gate, updates));
  registerIpc('auth:set-avatar', ({ sender }) => chooseAvatar(gate, sender));
  // The id comes from the gate and not from the page, so a page can't name another account's
  // picture.
  registerIpc('auth:clear-avatar', () => {
    deleteAvatarForUser(userData(), gate.getVerifiedUserId());
    return { ok: true } as const;
  });
  registerIpc('auth:delete-account', () => deleteAccount(gate));
  registerIpc('auth:logout', () => gate.tearDownToAuthGate());
}
