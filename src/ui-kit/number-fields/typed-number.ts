/** Converts full-width digits, as typed with Japanese and Chinese keyboards, into ordinary ones. */
export const toPlainDigits = (text: string): string => text.normalize('NFKC');

const THOUSANDS_SEPARATOR = /,(?=\d{3}(?!\d))/g;

/**
 * Prepares a typed number for parsing. A comma is a decimal point. In a field without fractions, a comma before three
 * digits separates thousands: "1,920" is 1920, and "12,5" is 12.
 */
export function toPlainNumber(text: string, takesFractions: boolean): string {
  const plain = toPlainDigits(text);
  return (takesFractions ? plain : plain.replaceAll(THOUSANDS_SEPARATOR, '')).replaceAll(',', '.');
}

/** Whether an input method is composing text. Changing the field's text then would cancel that and double letters. */
export const isComposing = (event: Event): boolean => event instanceof InputEvent && event.isComposing;
