/** Plain digits in place of full-width ones, which Japanese and Chinese keyboards type. */
export const toPlainDigits = (text: string): string => text.normalize('NFKC');

const THOUSANDS_SEPARATOR = /,(?=\d{3}(?!\d))/g;

/**
 * A typed number as the parsers read it. A comma is a decimal point, but in a field without fractions it separates
 * thousands where three digits follow: "1,920" pixels are 1920, and "12,5" are 12.
 */
export function toPlainNumber(text: string, takesFractions: boolean): string {
  const plain = toPlainDigits(text);
  return (takesFractions ? plain : plain.replaceAll(THOUSANDS_SEPARATOR, '')).replaceAll(',', '.');
}

/** Whether an input method is at work. Another text in its field would end the composition, and double its letters. */
export const isComposing = (event: Event): boolean => event instanceof InputEvent && event.isComposing;
