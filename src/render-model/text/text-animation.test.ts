/*
 * Checks how stored animation settings are resolved, how staggered words fade in and out, and how
 * a text is split into parts.
 */
import { expect, test } from 'vitest';
import {
  getFillerTextAnimationStateForSegment,
  resolveTextAnimationSettings,
  splitTextForAnimation,
} from './text-animation';

// Older names become "fade" with their own offsets, and stored values win over the older duration
// before they are limited: 20 becomes 5, not 2. "constructor" shows that names inherited from
// `Object` don't count as presets.
test.each([
  ['slide-in', {}, undefined, { type: 'fade', duration: 0.4, offsetY: 36 }],
  ['slide-in', { offsetY: 10 }, 2, { type: 'fade', duration: 2, offsetY: 10 }],
  ['fade-in', { duration: Number.NaN }, undefined, { type: 'fade', duration: 0.4, offsetY: 0 }],
  ['stagger', { stagger: 0, duration: 20 }, 2, { type: 'stagger', duration: 5, stagger: 0.01, unit: 'word' }],
  ['constructor', null, undefined, { type: 'none' }],
])('settings of "%s" with %o and an older duration of %s', (name, settings, legacyDuration, expected) => {
  expect(resolveTextAnimationSettings(name, settings, legacyDuration)).toMatchObject(expected);
});

const wordOpacity = (index: number, elapsed: number, remaining: number) =>
  getFillerTextAnimationStateForSegment({ animation: 'stagger' }, elapsed, remaining, { index, segmentCount: 5 })
    .opacity;

test('staggered words come in one after the other and leave in reverse', () => {
  // Word 0 is at 0.1 / 0.4 = 0.25 of its entrance, and 1 - 0.75³ = 0.578. Word 1 starts 0.05
  // seconds later, is at 0.125 and gets 0.33; word 2 is just starting.
  expect([0, 1, 2].map((index) => wordOpacity(index, 0.1, 2.9))).toEqual([
    expect.closeTo(0.578, 3),
    expect.closeTo(0.33, 3),
    0,
  ]);
  // With 0.3 seconds left, word 4 has 0.3 - 4 * 0.05 = 0.1 seconds of its own left, so it is
  // fainter than word 0.
  expect([0, 4].map((index) => wordOpacity(index, 2.7, 0.3))).toEqual([
    expect.closeTo(0.984, 3),
    expect.closeTo(0.578, 3),
  ]);
  // Its own remaining time is 0.2 - 4 * 0.05 = 0, so the last word is gone while others are still
  // visible.
  expect(wordOpacity(4, 2.8, 0.2)).toBe(0);
});

test('a text without a known animation stands still', () => {
  expect(getFillerTextAnimationStateForSegment({ animation: 'wobble' }, 0, 0, { index: 0, segmentCount: 1 })).toEqual({
    opacity: 1,
    translateX: 0,
    translateY: 0,
    scale: 1,
    blur: 0,
  });
});

test('a text splits into words or characters, with what lies between them', () => {
  const words = splitTextForAnimation('one  two\nthree', 'word');
  expect(words.map(({ key, text }) => [key, text])).toEqual([
    ['word-0', 'one'],
    ['word-1', '  '],
    ['word-2', 'two'],
    ['word-3', '\n'],
    ['word-4', 'three'],
  ]);
  expect(words.map(({ isWhitespace, isLineBreak }) => [isWhitespace, isLineBreak])) //
    .toEqual([
      [false, false],
      [true, false],
      [false, false],
      [false, true],
      [false, false],
    ]);
  expect(splitTextForAnimation('a👋', 'character').map(({ text }) => text)).toEqual(['a', '👋']);
  expect(splitTextForAnimation('', 'word')).toEqual([]);
});

// The family emoji consists of several joined code points. The Arabic word stays whole, because
// its letters would change shape if separated.
test('an emoji is one character, and joined letters come as a word', () => {
  const characters = splitTextForAnimation('ab 👩‍👩‍👧 سلام', 'character').map(({ text }) => text);
  expect(characters).toEqual(['a', 'b', ' ', '👩‍👩‍👧', ' ', 'سلام']);
});
