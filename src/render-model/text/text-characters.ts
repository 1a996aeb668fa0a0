/** Made at the first use: a page's first segmenter takes as long as a frame, which would delay the page's opening. */
let graphemes: Intl.Segmenter | undefined;
/** No letter of these has further code points behind it. */
const LATIN = /^[\u0020-\u02ff]*$/;
const JOINED_SCRIPT = /[\p{Script=Arabic}\p{Script=Syriac}\p{Script=Nko}\p{Script=Mongolian}]/u;

/** The characters as a reader counts them: an emoji of several code points is one. */
export function splitCharacters(text: string): string[] {
  if (LATIN.test(text)) return [...text];
  graphemes ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' });
  return Array.from(graphemes.segment(text), ({ segment }) => segment);
}

/** Whether letters take their shapes from their neighbours, so that a word can't be drawn in pieces. */
export const hasJoinedLetters = (text: string): boolean => JOINED_SCRIPT.test(text);
