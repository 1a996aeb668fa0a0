/**
 * Returns the Latin letter of a shortcut key in lower case. Keys that type other letters, as on Greek or Korean
 * keyboards, count by their position. A French comma, at the position of M, stays a comma.
 */
export function letterOfKey({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  // Includes marks, as Unicode calls the vowel signs on some keys of Thai and Indian keyboards.
  const isForeignLetter = /[\p{L}\p{M}]/u.test(key) && !/[a-z]/i.test(key);
  // Includes the W key of Hebrew keyboards, which types an apostrophe.
  const hasPlace = isForeignLetter || (key === "'" && code === 'KeyW');
  return ((hasPlace && /^Key([A-Z])$/.exec(code)?.[1]) || key).toLowerCase();
}
