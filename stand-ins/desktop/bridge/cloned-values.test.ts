/*
 * Sends values through encoding and decoding and compares the results, mostly with what
 * structuredClone gives for the same input. Separate tests cover binary data, object identity and
 * values that must be refused.
 */
import { expect, test } from 'vitest';
import { decodeValue, encodeValue } from './cloned-values';

/**
 * Plays the part of the transfer between the two sides. Slicing copies just the bytes of each
 * block, so the decoder gets buffers of exact length that share no memory with the input.
 */
function copy(value: unknown): unknown {
  const { text, blocks } = encodeValue(value);
  return decodeValue(
    text,
    blocks.map((block) => block.slice().buffer),
  );
}

const sparse = [1, 2, 3];
// Leaves a real gap: the length stays 3, and toStrictEqual tells the gap from an undefined item.
delete sparse[1];

test.each([
  ['an absent value inside a record', { absent: undefined, nothing: null }],
  ['numbers that JSON changes', [Number.NaN, Infinity, -Infinity, -0, 12345678901234567890n]],
  ['a list with an empty slot', sparse],
  ['a date, an invalid date and a pattern', [new Date(5), new Date(Number.NaN), /a"b/gi]],
  ['a map and a set', new Map<unknown, unknown>([['key', new Set([[1], { two: 2 }])]])],
  ['keys that look like the codec’s own', { $: 'undefined', inner: { $: 'bytes', block: 7 } }],
  ['a key "__proto__"', JSON.parse('{"__proto__": {"polluted": true}, "$": 1}')],
  ['half a surrogate pair', 'a\ud800b'],
  ['an error', new RangeError('too far')],
])('%s survives', (_name, value) => {
  expect(copy(value)).toStrictEqual(structuredClone(value));
});

test('bytes keep their type, and a view brings only its own bytes', () => {
  const memory = new Uint8Array([0, 1, 2, 3, 4, 5, 6, 7]).buffer;
  const [whole, view, wide, node] = copy([
    memory,
    new Uint8Array(memory, 2, 3),
    new Uint16Array(memory, 2, 1),
    Buffer.from('ab'),
  ]) as [ArrayBuffer, Uint8Array, Uint16Array, Uint8Array];

  expect(new Uint8Array(whole)).toEqual(new Uint8Array(memory));
  expect(view).toEqual(new Uint8Array([2, 3, 4]));
  expect(view.buffer.byteLength).toBe(3);
  // The view starts at byte 2 and covers bytes 2 and 3, which read as 0x0302 in little-endian
  // order.
  expect(wide).toEqual(new Uint16Array([0x0302]));
  // A Node Buffer arrives as a plain Uint8Array, as with structured cloning.
  expect(node.constructor).toBe(Uint8Array);
});

test('an object that occurs twice, or holds itself, stays one object', () => {
  const shared = { name: 'shared' };
  const value: Record<string, unknown> = { first: shared, second: [shared], after: new Map([[shared, 1]]) };
  value.self = value;
  const result = copy(value) as typeof value;

  expect(result.self).toBe(result);
  expect((result.second as unknown[])[0]).toBe(result.first);
  // The lookup succeeds only if the map's key is the very object that "first" holds.
  expect((result.after as Map<unknown, number>).get(result.first)).toBe(1);
});

test.each([
  ['a function', { run: () => 1 }],
  ['a symbol', [Symbol('mark')]],
  ['a promise', Promise.resolve()],
])('%s is refused', (_name, value) => {
  expect(() => copy(value)).toThrow('An object could not be cloned.');
});
