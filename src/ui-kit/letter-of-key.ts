/**
 * Returns the Latin letter of a shortcut key in lower case. Keys that type other letters, as on Greek or Korean
 * keyboards, count by their position. A French comma, at the position of M, stays a comma.
 */
export function letterOfKey({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  // Some keys of Thai and Indian keyboards type vowel signs, which Unicode counts as marks.
  const isForeignLetter = /[\p{L}\p{M}]/u.test(key) && !/[a-z]/i.test(key);
  // On Hebrew keyboards, the W key types an apostrophe.
  const hasPlace = isForeignLetter || (key === "'" && code === 'KeyW');
  return ((hasPlace && /^Key([A-Z])$/.exec(code)?.[1]) || key).toLowerCase();
}
