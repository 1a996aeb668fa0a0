/*
 * Checks line wrapping, the limits of font values, and the size and position of text overlays.
 * Overlay geometry is given in shares of the frame, while layouts are in pixels. Text widths are
 * estimated per character here, so the expected numbers can be calculated by hand.
 */
import { expect, test } from 'vitest';
import {
  layoutTextBlock,
  normalizeTextFontFamilyName,
  normalizeTextFontSize,
  normalizeTextFontWeight,
} from './text-layout';
import { alignTextOverlayOrigin, normalizeTextOverlayGeometry, refitTextOverlay } from './text-overlay-geometry';
import { getTextOverlayLayout, getTextOverlayStyle } from './text-overlay-style';

/** Without a canvas, as in this test, each character is 5.6 pixels wide at 10 pixels. */
const wrap = (text: string, wrapWidth: number) =>
  layoutTextBlock({ text, fontFamily: 'Inter', fontWeight: 400, fontSize: 10, wrapWidth });

// "one two" has 7 characters and takes 39.2 pixels, which fits into 45. Three characters take
// 16.8, so a long word breaks after three at 17. An emoji wider than the line still gets a line of
// its own and isn't split.
test.each([
  ['one two three', 45, ['one two', 'three']],
  ['one two', 17, ['one', 'two']],
  ['  one  two  ', 30, ['  one', 'two  ']],
  ['one    ', 30, ['one']],
  ['first\r\n\nlast', 100, ['first', '', 'last']],
  ['abcdefgh', 17, ['abc', 'def', 'gh']],
  ['👋👩‍👧', 5, ['👋', '👩‍👧']],
  ['', 100, ['']],
])('%o wraps at %d pixels', (text, wrapWidth, lines) => {
  // A line is 1.4 times the font size high, and an empty text still takes up one line.
  expect(wrap(text, wrapWidth)).toMatchObject({ lines, blockHeight: lines.length * 14 });
});

test('sizes, weights and families that nobody offers get the nearest sound value', () => {
  // Sizes are rounded and kept from 12 to 240; only values that aren't numbers get the fallback.
  expect([5, 500, 20.4, Number.NaN, null].map((size) => normalizeTextFontSize(size, 48))).toEqual([
    12, 240, 20, 48, 48,
  ]);
  expect([200, 700, undefined].map((weight) => normalizeTextFontWeight(weight, 600))).toEqual([600, 700, 600]);
  // A family outside the offered list is kept, without its quotes and outer spaces. Only an empty
  // name becomes Inter.
  expect([' "Comic Sans" ', ' ', null].map(normalizeTextFontFamilyName)).toEqual(['Comic Sans', 'Inter', 'Inter']);
});

const overlay = { id: 'a', startTime: 0, endTime: 1, x: 0.4, y: 0.4, width: 0.5, height: 0.1, text: ' ' };

test('an overlay scales with the frame and shows a placeholder while it has no text', () => {
  const style = getTextOverlayStyle({ ...overlay, backgroundEnabled: true, backgroundRadius: 0 }, 540);
  // A height of 540 is half the reference, so 48 becomes 24. The radius of 0 must survive as a set
  // value and not be replaced by a default.
  expect(style).toMatchObject({ fontSize: 24, backgroundPaddingY: 6, backgroundPaddingX: 8, backgroundRadius: 0 });
  expect(getTextOverlayLayout(overlay, 1920, 1080).lines).toEqual(['Type your text...']);
  expect(getTextOverlayLayout({ ...overlay, text: 'a b', textWidth: 30 }, 1920, 1080)).toMatchObject({ boxWidth: 30 });
});

test('a box is fitted to its text about its centre, once', () => {
  const fitted = normalizeTextOverlayGeometry({ ...overlay, text: 'Hello' }, 16 / 9);
  expect(fitted.width).toBeCloseTo((5 * 48 * 0.56 + 2) / 1920, 6);
  // The old box ran from 0.4 to 0.9, so its centre was 0.65.
  expect(fitted.x + fitted.width / 2).toBeCloseTo(0.65, 9);
  // `toBe` demands the same object: a box that already fits isn't copied.
  expect(normalizeTextOverlayGeometry(fitted, 16 / 9)).toBe(fitted);
});

// The edges keep a margin of 0.04: the bottom gives 1 - 0.04 - 0.1 = 0.86. Each alignment changes
// one axis only.
test.each([
  ['top', { x: 0.4, y: 0.04 }],
  ['bottom', { x: 0.4, y: 0.86 }],
  ['center', { x: 0.25, y: 0.4 }],
] as const)('aligning to the %s', (alignment, origin) => {
  const aligned = alignTextOverlayOrigin(overlay, alignment);
  expect(aligned).toEqual({ x: expect.closeTo(origin.x, 9), y: expect.closeTo(origin.y, 9) });
  // A box wider than the frame starts at 0 instead of at a negative position.
  expect(alignTextOverlayOrigin({ ...overlay, width: 1.2 }, 'right').x).toBe(0);
});

// `anchor` is the point of the width that must not move: 0 is the left edge, 1 the right. The
// first two rows align the text to the opposite side, so they show that the box's place in the
// frame takes precedence.
test.each([
  ['stays aligned to the right', 'right', 'left', 1],
  ['stays aligned to the left', 'left', 'right', 0],
  ['stays in the middle', 'center', 'left', 0.5],
  ['grows to the right from where its lines begin', null, 'left', 0],
  ['grows to the left from where its lines end', null, 'right', 1],
] as const)('a box that follows a longer text %s', (_, alignment, textAlign, anchor) => {
  const short = normalizeTextOverlayGeometry({ ...overlay, textAlign, text: 'Hello' }, 16 / 9);
  const placed = { ...short, ...(alignment && alignTextOverlayOrigin(short, alignment)) };
  const atBottom = { ...placed, ...alignTextOverlayOrigin(placed, 'bottom') };
  const grown = refitTextOverlay({ ...atBottom, text: 'Hello\nto all of you' }, 16 / 9);
  expect(grown.width).toBeGreaterThan(1.5 * short.width);
  expect(grown.x + anchor * grown.width).toBeCloseTo(placed.x + anchor * placed.width, 9);
  // The bottom edge stays at 1 - 0.04, so the second line makes the box grow upwards.
  expect(grown.y + grown.height).toBeCloseTo(0.96, 9);
});
