export const EMAIL_ADDRESS_PATTERN = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

export const isValidEmail = (text: string): boolean => EMAIL_ADDRESS_PATTERN.test(text.trim());

/** Returns an error message for the user, or null if the address is valid. */
export function validateEmailAddress(text: string): string | null {
  const address = text.trim();
  if (address === '') return 'Enter your email address.';
  const isValid = EMAIL_ADDRESS_PATTERN.test(address) && address.slice(address.lastIndexOf('.') + 1).length >= 2;
  return isValid ? null : "That doesn't look like a valid email address.";
}
