/** Created at the first use, because creating a segmenter takes as long as a frame and would delay the page's start. */
let words: Intl.Segmenter | undefined;
const SCRIPT_WITHOUT_BLANKS =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;
const ENDS_WITH_OPENING_MARK = /[\p{Ps}\p{Pi}]$/u;

/** Whether the text has words without spaces between them, as in Japanese, Chinese and Thai. */
export const lacksBlanks = (text: string): boolean => SCRIPT_WITHOUT_BLANKS.test(text);

/** Splits a text without spaces where a line may break. Punctuation stays with its word. */
export function splitAtLineBreaks(text: string): string[] {
  if (!lacksBlanks(text)) return [text];
  words ??= new Intl.Segmenter(undefined, { granularity: 'word' });
  const pieces: string[] = [];
  for (const { segment, isWordLike } of words.segment(text)) {
    const last = pieces.at(-1);
    const isOpening = ENDS_WITH_OPENING_MARK.test(segment);
    const mayBreak =
      last === undefined ||
      ((isWordLike || isOpening) && !ENDS_WITH_OPENING_MARK.test(last) && (lacksBlanks(last) || lacksBlanks(segment)));
    if (mayBreak) pieces.push(segment);
    else pieces[pieces.length - 1] += segment;
  }
  return pieces;
}
