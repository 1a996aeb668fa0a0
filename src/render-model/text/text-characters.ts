/** Created at the first use, because creating a segmenter takes as long as a frame and would delay the page's start. */
let graphemes: Intl.Segmenter | undefined;
/** Letters that never consist of several code points, so that no segmenter is needed. */
const LATIN = /^[\u0020-\u02ff]*$/;
const JOINED_SCRIPT = /[\p{Script=Arabic}\p{Script=Syriac}\p{Script=Nko}\p{Script=Mongolian}]/u;

/** Splits a text into characters as a reader sees them: an emoji of several code points is one. */
export function splitCharacters(text: string): string[] {
  if (LATIN.test(text)) return [...text];
  graphemes ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' });
  return Array.from(graphemes.segment(text), ({ segment }) => segment);
}

/** Whether letters change their shape with their neighbours, so that a word can't be drawn in parts. */
export const hasJoinedLetters = (text: string): boolean => JOINED_SCRIPT.test(text);
