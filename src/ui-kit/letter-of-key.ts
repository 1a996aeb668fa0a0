/**
 * The letter that a key stands for in a shortcut, in lower case. Where it writes none of ours, as on Greek or Korean
 * keyboards, its place on the keyboard counts. A French comma has the place of our M, and stays a comma.
 */
export function letterOfKey({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  // Some keys of Thai and Indian keyboards write vowel signs, which are marks.
  const isForeignLetter = /[\p{L}\p{M}]/u.test(key) && !/[a-z]/i.test(key);
  // On Hebrew keyboards, W writes an apostrophe.
  const hasPlace = isForeignLetter || (key === "'" && code === 'KeyW');
  return ((hasPlace && /^Key([A-Z])$/.exec(code)?.[1]) || key).toLowerCase();
}
