/*
 * Tests reading a response into memory under a size limit. A helper streams pieces of chosen sizes
 * and notes whether the reader cancelled the stream, which shows that a refused or aborted read
 * doesn't leave the download running.
 */
import { expect, test } from 'vitest';
import { ResponseTooLargeError, readBoundedResponseArrayBuffer } from './read-bounded-response';

const MIB = 1024 * 1024;

/** Creates a response in pieces that records whether it was cancelled. */
function respond(pieces: number[], headers: Record<string, string> = {}) {
  const connection = { isCancelled: false };
  const left = [...pieces];
  const body = new ReadableStream<Uint8Array>({
    async pull(controller) {
      // Waits for a timer before each piece, so the pieces arrive separately and an abort can fall
      // between two of them.
      await new Promise((resolve) => setTimeout(resolve));
      // Each piece is filled with the number of pieces still left, which makes lost or misordered
      // bytes visible. Sizes 2, 3 and 1 give 2, 2, 1, 1, 1, 0.
      const size = left.shift();
      if (size === undefined) controller.close();
      else controller.enqueue(new Uint8Array(size).fill(left.length));
    },
    cancel() {
      connection.isCancelled = true;
    },
  });
  return { response: new Response(body, { headers }), connection };
}

test('a response up to the limit is read whole', async () => {
  const { response } = respond([2, 3, 1]);
  const bytes = await readBoundedResponseArrayBuffer(response, { maxBytes: 6, label: 'Font' });
  expect([...new Uint8Array(bytes)]).toEqual([2, 2, 1, 1, 1, 0]);
});

test('a response over the limit is refused and given up, whatever it declares', async () => {
  // In the first case the declared length alone exceeds the limit, though the body has one byte.
  // In the others the count passes 4 at the second piece, 2 + 3 = 5, so the piece of 9 is never
  // added.
  const cases: [pieces: number[], headers: Record<string, string>, limitBytes: number, observedBytes: number][] = [
    [[1], { 'content-length': `${65 * MIB}` }, 64 * MIB, 65 * MIB],
    [[2, 3, 9], { 'content-length': '2' }, 4, 5],
    [[2, 3, 9], {}, 4, 5],
  ];
  for (const [pieces, headers, maxBytes, observedBytes] of cases) {
    const { response, connection } = respond(pieces, headers);
    const reading = readBoundedResponseArrayBuffer(response, { maxBytes, label: 'Recovery image' });
    await expect(reading).rejects.toMatchObject({ name: 'ResponseTooLargeError', limitBytes: maxBytes, observedBytes });
    expect(connection.isCancelled).toBe(true);
  }
  expect(new ResponseTooLargeError(1.5 * MIB, 2 * MIB, 'Font').message).toBe('Font exceeds the 2 MiB in-memory limit.');
});

test('an aborted read fails instead of giving the part that had arrived', async () => {
  const { response, connection } = respond([1, 1, 1, 1]);
  const abort = new AbortController();
  const reading = readBoundedResponseArrayBuffer(response, { maxBytes: 9, label: 'Font', signal: abort.signal });
  // All four pieces together stay below the limit of 9 bytes, so only the abort can make this read
  // fail.
  setTimeout(() => abort.abort(), 2);
  await expect(reading).rejects.toMatchObject({ name: 'AbortError' });
  expect(connection.isCancelled).toBe(true);
});

test('a limit that is no size is refused before anything is read', async () => {
  // 2 ** 53 is the first whole number above the safe integer range.
  for (const maxBytes of [0, -1, 1.5, 2 ** 53]) {
    const reading = readBoundedResponseArrayBuffer(new Response('x'), { maxBytes, label: 'Font' });
    await expect(reading).rejects.toThrow('maxBytes must be a positive safe integer.');
  }
});
