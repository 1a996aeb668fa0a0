const wordOrAddress = /[a-z0-9._%+-]+(@[a-z0-9.-]+\.[a-z]{2,})?/gi;

/**
 * Replaces e-mail addresses. Matches whole words first, so that each character is read once. A pattern for addresses
 * alone would start again at every letter of a long word and take minutes for a megabyte of encoded data.
 */
export const replaceEmailAddresses = (text: string, replacement: string): string =>
  text.replace(wordOrAddress, (word, domain) => (domain ? replacement : word));
