/*
 * Runs `mergeRecords` on a table of small lists, where each row gives the test's name, the current
 * records, the incoming ones and the expected result.
 */
import { expect, test } from 'vitest';
import { mergeRecords } from './merge-preset-records';

const area = { name: 'Half', x: 0, y: 0, width: 800, height: 600 };

// The merge ignores `n`, which only shows which of two matching records survived. Areas are
// compared only if no identity matches, which is why id `b` can replace id `a` on the same area.
// The order counts in each expected list: a replacement keeps the old position, and an addition
// goes to the end.
test.each<[string, unknown[], unknown[], unknown[]]>([
  ['the same id replaces in place', [{ id: 'a' }, { id: 'b' }], [{ id: 'a', n: 1 }], [{ id: 'a', n: 1 }, { id: 'b' }]],
  ['the same client id too', [{ clientId: 'a' }], [{ clientId: 'a', n: 1 }], [{ clientId: 'a', n: 1 }]],
  ['an id never equals a client id', [{ clientId: 'a' }], [{ id: 'a' }], [{ clientId: 'a' }, { id: 'a' }]],
  [
    'an id hides the client id',
    [{ id: 'a', clientId: 'c' }],
    [{ clientId: 'c' }],
    [{ id: 'a', clientId: 'c' }, { clientId: 'c' }],
  ],
  ['the same area replaces', [area, { id: 'b' }], [{ ...area, n: 1 }], [{ ...area, n: 1 }, { id: 'b' }]],
  ['even under a new id', [{ ...area, id: 'a' }], [{ ...area, id: 'b' }], [{ ...area, id: 'b' }]],
  ['another size is another area', [area], [{ ...area, width: 801 }], [area, { ...area, width: 801 }]],
  ['another name too', [area], [{ ...area, name: null }], [area, { ...area, name: null }]],
  [
    'of several equals the last is replaced',
    [
      { id: 'a', n: 1 },
      { id: 'a', n: 2 },
    ],
    [{ id: 'a' }],
    [{ id: 'a', n: 1 }, { id: 'a' }],
  ],
  ['what has no identity is added', ['x', { id: '' }], ['x', { id: '' }], ['x', { id: '' }, 'x', { id: '' }]],
  [
    'incoming records meet each other',
    [],
    [
      { id: 'a', n: 1 },
      { id: 'a', n: 2 },
    ],
    [{ id: 'a', n: 2 }],
  ],
])('%s', (_, current, incoming, expected) => {
  expect(mergeRecords(current, incoming)).toEqual(expected);
});
