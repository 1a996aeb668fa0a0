/** Plain digits in place of full-width ones, which Japanese and Chinese keyboards type. */
export const toPlainDigits = (text: string): string => text.normalize('NFKC');

/** A typed number as the parsers read it. A comma is a decimal point in a field that takes fractions, and only there. */
export const toPlainNumber = (text: string, takesFractions: boolean): string =>
  toPlainDigits(text).replaceAll(',', takesFractions ? '.' : '');

/** Whether an input method is at work. Another text in its field would end the composition, and double its letters. */
export const isComposing = (event: Event): boolean => event instanceof InputEvent && event.isComposing;
