export const EMAIL_ADDRESS_PATTERN = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

export const isValidEmail = (text: string): boolean => EMAIL_ADDRESS_PATTERN.test(text.trim());

/** What is wrong with an address as it was typed, in words for the user; null when nothing is. */
export function validateEmailAddress(text: string): string | null {
  const address = text.trim();
  if (address === '') return 'Enter your email address.';
  const isValid = EMAIL_ADDRESS_PATTERN.test(address) && address.slice(address.lastIndexOf('.') + 1).length >= 2;
  return isValid ? null : "That doesn't look like a valid email address.";
}
