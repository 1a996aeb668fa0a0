/* Reads and changes the browser's text selection in whole words. */
import { firstIndexWhere } from '#render-model/base/search';

const WORD_ATTRIBUTE = 'data-transcript-word-id';

const queryWordSpans = (root: Element) => root.querySelectorAll(`[${WORD_ATTRIBUTE}]`);
const idOf = (span: Element) => span.getAttribute(WORD_ATTRIBUTE)!;
/** Returns the only text node of a word, which may begin with a space. */
const textOf = (span: Element) => span.firstChild as Text;
const firstLetterOf = (span: Element) => Number(textOf(span).data.startsWith(' '));

export const getWordIdAt = (target: EventTarget): string | null =>
  (target instanceof Element && target.closest(`[${WORD_ATTRIBUTE}]`)?.getAttribute(WORD_ATTRIBUTE)) || null;

export const hasSelectedText = (): boolean => getSelection()?.isCollapsed === false;
export const clearPageSelection = (): void => getSelection()?.removeAllRanges();

/**
 * Returns the words with at least one selected letter. A drag that ends in the space before a word must not select the
 * word.
 */
function findSelectedSpans(root: Element): Element[] {
  const range = hasSelectedText() ? getSelection()!.getRangeAt(0) : null;
  if (!range || !(root.contains(range.startContainer) || root.contains(range.endContainer))) return [];
  // Searches the list of all words without copying it, because this runs at every step of a drag.
  const spans = queryWordSpans(root);
  const start = firstIndexWhere(spans, (span) => range.comparePoint(textOf(span), textOf(span).length - 1) >= 0);
  const end = firstIndexWhere(spans, (span) => range.comparePoint(textOf(span), firstLetterOf(span) + 1) > 0);
  const selected: Element[] = [];
  for (let index = start; index < end; index++) selected.push(spans[index]!);
  return selected;
}

export const readSelectedWordIds = (root: Element): string[] => findSelectedSpans(root).map(idOf);

const selectSpans = (start: Element, end: Element): void =>
  getSelection()?.setBaseAndExtent(textOf(start), firstLetterOf(start), textOf(end), textOf(end).length);

/** Extends the selection to whole words, because only these can be muted or cut. */
export function selectWholeWords(root: Element): void {
  const [start, ...others] = findSelectedSpans(root);
  if (start) selectSpans(start, others.at(-1) ?? start);
}

/** Selects the paragraph's next or previous word, or moves the selection's end by one word. */
export function stepSelection(paragraph: Element, direction: -1 | 1, isExtending: boolean): void {
  const spans = [...queryWordSpans(paragraph)];
  const selected = findSelectedSpans(paragraph);
  const [from, to] = [selected[0], selected.at(-1)];
  const end = spans[to ? spans.indexOf(to) + direction : direction > 0 ? 0 : spans.length - 1];
  if (!end) return;
  selectSpans(isExtending && from && spans.indexOf(from) <= spans.indexOf(end) ? from : end, end);
}
