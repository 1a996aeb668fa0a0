/** Checks for what pages send about shares. */
import type { ShareExpiryDays, ShareVisibility } from '#contracts/sharing/share-job';

/** Unlike `assertNonEmptyString`, keeps the text as it is: an id is the service's, blanks and all. */
export function assertNonBlankText(value: unknown, label: string): string {
  if (typeof value !== 'string' || !value.trim()) throw new Error(`${label} must be a non-empty string.`);
  return value;
}

export function assertExpiryDays(value: unknown): ShareExpiryDays {
  if (value !== 30 && value !== 90) throw new Error('expiryDays must be 30 or 90.');
  return value;
}

export const isShareVisibility = (value: unknown): value is ShareVisibility =>
  value === 'public' || value === 'private';
