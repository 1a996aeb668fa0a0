/*
 * Checks that the joined pieces equal the output of `JSON.stringify`, and that long data really is
 * split.
 */
import { expect, test } from 'vitest';
import { stringifyInPieces } from './json-pieces';

const samples = Array.from({ length: 2500 }, (_, index) => ({
  x: index / 3,
  pressed: index % 2 === 0,
  type: undefined,
}));

// The 2500 samples are serialised as 1000, 1000 and 500 items. Each group exceeds 1000 characters,
// so at least three pieces result.
test.each<[string, unknown, number]>([
  ['a long list', { list: samples, after: 1 }, 3],
  ['nothing', { list: [], record: {}, only: { left: undefined } }, 1],
  ['values of all kinds', [undefined, null, Number.NaN, -0, 'für "\ud800"\n', [[1], { a: [] }]], 1],
  ['fields that are left out', { first: undefined, 'a "key"': { b: null }, last: undefined }, 1],
])('%s in pieces is the text of the whole', (_, value, leastCount) => {
  const pieces = [...stringifyInPieces(value, 1000)];
  expect(pieces.join('')).toBe(JSON.stringify(value));
  expect(pieces.length).toBeGreaterThanOrEqual(leastCount);
});
