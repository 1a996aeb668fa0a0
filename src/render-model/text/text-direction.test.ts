/*
 * Checks the visual order of a line's parts, in Hebrew, Latin and mixed lines, word by word and
 * character by character.
 */
import { expect, test } from 'vitest';
import { isRightToLeft, orderFromLeft } from './text-direction';

test.each([
  ['plain words stay', 'one two 3', 'one two 3'],
  ['words run from the right', 'שלום לכל הילדים', 'הילדים לכל שלום'],
  ['a foreign name in them runs from the left', 'קניתי iPhone 15 Pro אתמול', 'אתמול iPhone 15 Pro קניתי'],
  ['numbers run from the right, but not their digits', 'עמוד 10 - 20 בספר', 'בספר 20 - 10 עמוד'],
  ['a foreign phrase in a plain line runs from the right', 'They say שלום לכל here', 'They say לכל שלום here'],
])('%s', (_fact, read, seen) => {
  // The group in the pattern keeps the spaces as parts, so they are reordered too and the results
  // can be compared as whole lines.
  const pieces = (text: string) => text.split(/( )/);
  const reorder = (text: string) =>
    orderFromLeft(pieces(text), isRightToLeft(text)).map((index) => pieces(text)[index]);
  expect(reorder(read).join('')).toBe(seen);
  // Checks the opposite direction, too, in which text recognised in a picture is sorted for copying.
  expect(reorder(seen).join('')).toBe(read);
});

test('a number that is drawn digit by digit stays readable', () => {
  // The Hebrew letters are reversed, but "3.5" keeps its order because its point counts as part of
  // the number.
  const characters = [...'עד 3.5 או 12'];
  const order = orderFromLeft(characters, true);
  expect(order.map((index) => characters[index]).join('')).toBe('12 וא 3.5 דע');
});
