/*
 * Derives the names and initials to show for an account, and splits a full name typed into one
 * field.
 */
import type { AuthStatus, ProfileNames } from '#contracts/account/account';

/** Returns the names to display. Without names, these are derived from the email address. */
export const shownNamesOf = (status: AuthStatus | null): ProfileNames => ({
  firstName: status?.firstName ?? status?.email?.split('@')[0] ?? 'Guest',
  lastName: status?.lastName ?? (status?.email ? '' : 'User'),
});

/**
 * A single word leaves the last name empty, and blank text gives two empty names.
 */
export function splitFullName(fullName: string): ProfileNames {
  const [firstName = '', ...others] = fullName.trim().split(/\s+/);
  return { firstName, lastName: others.join(' ') };
}

export function getAvatarInitials({ firstName, lastName }: ProfileNames): string {
  const [first, last] = [firstName.trim(), lastName.trim()];
  // Spreading keeps a character of two UTF-16 units whole. With a single name, the first two
  // letters from a to z count, so "ada" gives "AD".
  const initials = first && last ? [...first][0]! + [...last][0]! : (first || last).replace(/[^a-z]/gi, '').slice(0, 2);
  return initials.toUpperCase() || 'GU';
}
