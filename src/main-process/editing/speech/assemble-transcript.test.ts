/*
 * Checks how recognised clips turn into timed words, segments and paragraph breaks. The table
 * sends one clip at a time through `assembleTranscript` and compares a short text per segment,
 * while the last test compares whole objects for two clips. `clipOf` takes its tokens from object
 * keys, so a token can't occur twice in one clip.
 */
import { expect, test } from 'vitest';
import { assembleTranscript, type RecognizedClip } from './assemble-transcript';

/** Creates a recognised clip whose tokens each last a quarter of a second. */
const clipOf = (startsByToken: Record<string, number>, text = Object.keys(startsByToken).join('')): RecognizedClip => ({
  text,
  tokens: Object.keys(startsByToken),
  timestamps: Object.values(startsByToken),
  durations: Object.keys(startsByToken).map(() => 0.25),
  duration: 10,
});

// Each expected string is one segment. A gap of 0.1 seconds splits: "b" at 0.36 follows an end at
// 0.25, but "you" at 1.59 follows 1.5 and stays.
test.each<[string, RecognizedClip, string[]]>([
  ['joins tokens to words', clipOf({ ' he': 1, llo: 1.25, ' you': 1.59 }), ['hello 1-1.5, you 1.59-1.84']],
  ['ends with its clip', clipOf({ ' a': 9.9 }), ['a 9.9-10']],
  ['splits at pauses', clipOf({ ' a': 0, ' b': 0.36 }), ['a 0-0.25', 'b 0.36-0.61']],
  [
    'estimates a word that no token spells',
    clipOf({ ' a': 0, ' b': 0.45 }, 'a A b'),
    ['a 0-0.25, A 0.3-0.4, b 0.45-0.7'],
  ],
  [
    'moves "and" behind a long pause',
    clipOf({ ' a': 0, ' And,': 0.25, ' b': 1 }),
    ['a 0-0.25', 'And, 0.25-0.5, b 1-1.25'],
  ],
  [
    'but not behind a short one',
    clipOf({ ' a': 0, ' and': 0.25, ' b': 0.8 }),
    ['a 0-0.25, and 0.25-0.5', 'b 0.8-1.05'],
  ],
  ['nor when it stands alone', clipOf({ ' and': 0, ' b': 1 }), ['and 0-0.25', 'b 1-1.25']],
  ['keeps text that has no times', { text: ' some text ', duration: 10 }, ['some text 0-10']],
  ['is empty without speech', clipOf({}), []],
])('a transcript %s', (_fact, clip, expected) => {
  // A segment without words counts as its own single word. Rounding hides floating-point residue.
  const segments = assembleTranscript([clip]).segments.map((segment) =>
    (segment.words ?? [segment])
      .map(({ text, start, end }) => `${text} ${+start.toFixed(3)}-${+end.toFixed(3)}`)
      .join(', '),
  );
  expect(segments).toEqual(expected);
});

// The first clip lasts 10 seconds, so the word at 2 moves to 12, while its anchor stays at 2.
test('a later clip is shifted, keeps its own times as anchors, and opens a paragraph', () => {
  const { duration, segments } = assembleTranscript([clipOf({ ' a': 1 }), { ...clipOf({ ' b': 2 }), duration: 5 }]);
  const place = { start: 12, end: 12.25, anchor: { sourceIndex: 1, start: 2, end: 2.25 } };
  expect(duration).toBe(15);
  expect(segments[1]).toEqual({
    id: 'seg:1:0',
    text: 'b',
    ...place,
    gapBefore: 0.42,
    forceParagraphBreakBefore: true,
    words: [{ id: 'word:1:0:0', text: 'b', ...place }],
  });
});
