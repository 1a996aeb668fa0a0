/*
 * Checks that long clips are cut at pauses without losing a sample, and that joined passages keep
 * the times of their words. The clips are synthetic, so the expected cuts can be worked out by
 * hand.
 */
import { expect, test } from 'vitest';
import { cutIntoPassages, joinPassages } from './passages';

/** Creates a loud clip with quiet pauses at the given seconds. */
function clipWith(seconds: number, pauses: readonly (readonly [start: number, end: number])[]) {
  const samples = Float32Array.from({ length: seconds * 100 }, (_, index) =>
    pauses.some(([start, end]) => index >= start * 100 && index < end * 100) ? 0.01 : (-1) ** index,
  );
  return { sampleRate: 100, samples };
}

// A cut is searched in the last 30 of 120 seconds. For the long clip that is 90 to 120, so the
// pause at 20 is passed over and the cut falls near 110.15. The next search covers about 200 to
// 230 and finds 220.15, and the remaining 80 seconds stay whole.
test.each<[string, ReturnType<typeof clipWith>, number[]]>([
  ['whole when it is short', clipWith(120, [[110, 111]]), [0]],
  [
    'in its latest pauses when it is long',
    clipWith(300, [
      [20, 21],
      [110, 110.3],
      [220, 220.3],
    ]),
    [0, 110.15, 220.15],
  ],
])('a clip is heard %s', (_fact, clip, starts) => {
  const passages = cutIntoPassages(clip);
  expect(passages.map(({ start }) => start)).toEqual(starts.map((start) => expect.closeTo(start, 1)));
  // Put together again, the passages must give the clip exactly, with no gap or overlap at a cut.
  expect(passages.flatMap(({ samples }) => [...samples])).toEqual([...clip.samples]);
});

test('the words of a later passage keep their times in the clip', () => {
  // Times count from the start of a passage, so 1 becomes 171 in the one that starts at 170. The
  // silent passage adds only its empty text, which explains the double space.
  const heard = { text: 'a b', tokens: [' a', ' b'], timestamps: [1, 2], durations: [0.5, 0.5] };
  expect(
    joinPassages([
      { start: 0, ...heard },
      { start: 100, text: '' },
      { start: 170, ...heard },
    ]),
  ).toEqual({
    text: 'a b  a b',
    tokens: [' a', ' b', ' a', ' b'],
    timestamps: [1, 2, 171, 172],
    durations: [0.5, 0.5, 0.5, 0.5],
  });
});
