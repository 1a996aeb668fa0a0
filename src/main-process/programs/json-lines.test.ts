/*
 * Feeds a stream to `readJsonLines` and compares the values passed on.
 */
import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { readJsonLines } from './json-lines';

test('reads values whatever chunks they arrive in, and skips what is no JSON', async () => {
  const output = new PassThrough();
  const values: unknown[] = [];
  readJsonLines(output, (value) => values.push(value));

  const text = '{"name":"Größe 📏"}\n\nwarming up…\nnull\n{"name":"one\u2028two"}\r\n{"last":true}';
  // Single bytes split the characters outside ASCII, such as the four bytes of 📏, so decoding each
  // chunk separately would garble them.
  for (const byte of Buffer.from(text)) output.write(Buffer.of(byte));
  output.end();
  await new Promise((resolve) => output.on('close', resolve));

  expect(values).toEqual([{ name: 'Größe 📏' }, null, { name: 'one\u2028two' }, { last: true }]);
});
