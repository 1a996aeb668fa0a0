const wordOrAddress = /[a-z0-9._%+-]+(@[a-z0-9.-]+\.[a-z]{2,})?/gi;

/**
 * Takes whole words, addresses or not, so that each character is looked at once. A search for addresses alone starts
 * again at every letter of a long word without "@", which takes minutes for a megabyte of encoded data.
 */
export const replaceEmailAddresses = (text: string, replacement: string): string =>
  text.replace(wordOrAddress, (word, domain) => (domain ? replacement : word));
