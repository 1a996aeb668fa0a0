/*
 * Turns error codes of sharing and library requests into sentences for the user, through one table
 * with a general fallback. A rejected request becomes a failed result with the code
 * INTERNAL_ERROR, which the table lacks, so its sentence is the fallback.
 */
import { UNREACHABLE_MESSAGE } from '#contracts/base/unreachable-message';
import type { LibraryResult } from '#contracts/sharing/share-library';

const SIGN_IN_EXPIRED = "Your sign-in expired and couldn't be refreshed. Sign in again, then retry.";
const UPLOAD_EXPIRED = 'The upload session expired. Retrying starts a fresh upload without re-exporting.';

const SHARE_ERROR_MESSAGES = new Map([
  ['AUTH_REQUIRED', SIGN_IN_EXPIRED],
  ['AUTH_INVALID', SIGN_IN_EXPIRED],
  ['FORBIDDEN', "You don't have permission to share this project."],
  ['SHARE_PUBLISHING_NOT_AVAILABLE', 'Sharing is not enabled for this account.'],
  ['NOT_FOUND', 'This share no longer exists — it may have been deleted.'],
  ['VALIDATION_FAILED', "The exported video didn't pass validation. Try sharing again."],
  ['QUOTA_EXCEEDED', "You've reached your sharing storage limit. Remove an old share to free up space."],
  ['UPLOAD_EXPIRED', UPLOAD_EXPIRED],
  ['UPLOAD_SESSION_NOT_FOUND', UPLOAD_EXPIRED],
  ['CONFLICT', 'This share changed elsewhere. Retry to pick up the latest state.'],
  ['RATE_LIMITED', 'Too many requests right now. Wait a moment and try again.'],
]);

export const shareErrorMessage = (code: string): string =>
  SHARE_ERROR_MESSAGES.get(code) ?? 'Something went wrong while sharing this project.';

export function libraryErrorMessage(code: string, message?: string): string {
  // Comes before the lookup, since the table has no entry for this code and would give the general
  // sentence.
  if (code === 'NETWORK_ERROR') return UNREACHABLE_MESSAGE;
  // Only a validation error shows its own message. If that is missing or empty, the `&&` yields a
  // falsy value and the table's sentence is used.
  return (code === 'VALIDATION_FAILED' && message) || shareErrorMessage(code);
}

/** Converts a rejected request into an ordinary failed result. */
export const settleLibraryRequest = <Data>(request: Promise<LibraryResult<Data>>): Promise<LibraryResult<Data>> =>
  request.catch((error: Error) => ({ ok: false, error: { code: 'INTERNAL_ERROR', message: error.message } }));
