const RIGHT_TO_LEFT_LETTER = /[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}]/u;
const LETTER = /\p{L}/u;
const NUMBER = /\p{N}/u;

/** Whether the text runs from right to left. Its first letter decides, as in browsers. */
export const isRightToLeft = (text: string): boolean => RIGHT_TO_LEFT_LETTER.test(text.match(LETTER)?.[0] ?? '');

type Kind = 'left' | 'right' | 'number' | 'neutral';

function classify(texts: readonly string[], isLineRightToLeft: boolean): Kind[] {
  let isAfterLatin = !isLineRightToLeft;
  return texts.map((text) => {
    if (LETTER.test(text)) {
      isAfterLatin = !RIGHT_TO_LEFT_LETTER.test(text);
      return isAfterLatin ? 'left' : 'right';
    }
    if (!NUMBER.test(text)) return 'neutral';
    return isAfterLatin ? 'left' : 'number';
  });
}

/**
 * Returns the indices of a line's parts in their visual order, from left to right, as a browser shows them. For parts
 * that are already in visual order, it returns the reading order.
 */
export function orderFromLeft(texts: readonly string[], isLineRightToLeft: boolean): number[] {
  const order = [...texts.keys()];
  if (!texts.some((text) => RIGHT_TO_LEFT_LETTER.test(text))) return order;
  const kinds = classify(texts, isLineRightToLeft);
  const edge: Kind = isLineRightToLeft ? 'right' : 'left';
  const levels: Record<Kind, number> = {
    left: isLineRightToLeft ? 2 : 0,
    right: 1,
    number: 2,
    neutral: isLineRightToLeft ? 1 : 0,
  };
  const getLevel = (index: number): number => {
    if (kinds[index] !== 'neutral') return levels[kinds[index]!];
    const before = kinds.slice(0, index).findLast((kind) => kind !== 'neutral') ?? edge;
    const after = kinds.slice(index).find((kind) => kind !== 'neutral') ?? edge;
    // The point in "3.5" belongs to the number, the space in "10 20" doesn't.
    if (before === 'number' && after === 'number' && texts[index]!.trim()) return levels.number;
    const [follows, precedes] = [before, after].map((kind) => kind === 'left');
    return follows !== precedes ? levels.neutral : follows ? levels.left : levels.right;
  };
  const levelOf = order.map(getLevel);
  for (const level of [2, 1]) {
    for (let start = 0; start < order.length; start++) {
      let end = start;
      while (end < order.length && levelOf[order[end]!]! >= level) end++;
      order.splice(start, end - start, ...order.slice(start, end).reverse());
      start = end;
    }
  }
  return order;
}
