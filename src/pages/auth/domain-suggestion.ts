/*
 * Suggests a correction when the domain of an email address is nearly a common one. The domain is
 * compared in lowercase, while the part before the @ keeps its case.
 */
import { validateEmailAddress } from '#contracts/account/email-address';

/**
 * The order matters, since the first domain within the limit wins, not the nearest.
 */
const COMMON_EMAIL_DOMAINS = [
  'gmail.com',
  'yahoo.com',
  'outlook.com',
  'hotmail.com',
  'icloud.com',
  'aol.com',
  'protonmail.com',
];
/**
 * Enough for two swapped letters, which count as two substitutions: "gmial.com" is 2 away from
 * "gmail.com".
 */
const MOST_TYPOS = 2;

/** Returns the Levenshtein distance of two texts. */
function editDistance(from: string, to: string): number {
  // Distances from an empty text: 0, 1, 2 and so on.
  let above = Array.from({ length: to.length + 1 }, (_, column) => column);
  for (let row = 1; row <= from.length; row++) {
    const current = [row];
    for (let column = 1; column <= to.length; column++) {
      const substituted = above[column - 1]! + (from[row - 1] === to[column - 1] ? 0 : 1);
      current.push(Math.min(substituted, above[column]! + 1, current[column - 1]! + 1));
    }
    above = current;
  }
  return above[to.length]!;
}

/**
 * Without an @, lastIndexOf gives -1 and the whole text is returned.
 */
export const domainOf = (address: string): string => address.slice(address.lastIndexOf('@') + 1).toLowerCase();

/** Returns the email address with a mistyped domain corrected, or null if there is no suggestion. */
export function suggestEmailDomainCorrection(text: string): string | null {
  const address = text.trim();
  const domain = domainOf(address);
  if (validateEmailAddress(address) || COMMON_EMAIL_DOMAINS.includes(domain)) return null;
  const meant = COMMON_EMAIL_DOMAINS.find((common) => editDistance(domain, common) <= MOST_TYPOS);
  return meant ? `${address.slice(0, address.lastIndexOf('@'))}@${meant}` : null;
}
