/*
 * Checks how recognised words are mapped to the visible screenshot, picked by a press and joined
 * into text. Most tests share one small set of words whose order, spacing and line numbers are
 * deliberately irregular.
 */
import { expect, test } from 'vitest';
import { FULL_CROP_REGION } from '#render-model/frame/canvas-crop';
import { joinOcrText, mapTextRegions, pickRegions } from './text-regions';

const PNG = { width: 1000, height: 1000 };
/**
 * Each word is 0.2 wide and 0.1 high. Without `line`, it forms a line of its own.
 */
const word = (text: string, x: number, y: number, line?: number) => ({
  text,
  bounds: { x, y, width: 0.2, height: 0.1 },
  ...(line !== undefined && { line }),
});
const words = [
  word('B ', 0.4, 0.5, 0),
  word('C', 0.7, 0),
  word(' A', 0.1, 0.5, 0),
  word(' ', 0, 0.8, 2),
  word('D', 0, 0),
];
/**
 * The whole picture is visible, so the boxes equal the bounds given above.
 */
const regions = mapTextRegions(words, PNG, { x: 0, y: 0, ...PNG });

test('lines are copied in the order of recognition, each from left to right, without blank words', () => {
  expect(joinOcrText(regions)).toBe('A B\nC\nD');
});

// Two of the four words are Hebrew, and 2 * 2 >= 4 makes the line right-to-left: half is enough.
test('a line in Hebrew is copied from the right, and a name in it from the left', () => {
  const line = [word('Maps', 0.3, 0, 0), word('פתחו', 0.7, 0, 0), word('Google', 0.1, 0, 0), word('את', 0.5, 0, 0)];
  expect(joinOcrText(mapTextRegions(line, PNG, { x: 0, y: 0, ...PNG }))).toBe('פתחו את Google Maps');
});

test('a press picks the whole line or the one word, and nothing beside them', () => {
  const at = (x: number, y: number) => ({ x, y, width: 0, height: 0 });
  expect(pickRegions(regions, at(0.5, 0.55), 'line')).toEqual([0, 2]);
  expect(pickRegions(regions, at(0.5, 0.55), 'word')).toEqual([0]);
  expect(pickRegions(regions, at(0.8, 0.05), 'line')).toEqual([1]);
  // The press falls in the gap between "A", which ends at 0.3, and "B", which starts at 0.4.
  expect(pickRegions(regions, at(0.35, 0.55), 'line')).toEqual([]);
});

// "B" spans 400 to 600 pixels. The visible part starts at 500, so 100 of its 500 pixels remain,
// which is 0.2.
test('words that are cropped away are not offered, and one that is cut keeps its text', () => {
  expect(mapTextRegions(words, PNG, { x: 500, y: 500, width: 500, height: 500 })).toEqual([
    { index: 0, text: 'B ', line: 0, box: { x: 0, y: 0, width: expect.closeTo(0.2), height: 0.2 } },
  ]);
});

// Only the middle half of a word's height counts. The blur covers 0.48 to 0.62, which misses
// "above" (0.425 to 0.475) and "below" (0.625 to 0.675) but hits "password" (0.525 to 0.575).
test('a word that a blur hides in part is not offered, and its neighbours on the next lines are', () => {
  const lines = [word('above', 0, 0.4), word('password', 0, 0.5), word('below', 0, 0.6), word('beside', 0.5, 0.5)];
  const blur = { x: 0.1, y: 0.48, width: 0.2, height: 0.14 };
  expect(
    joinOcrText(mapTextRegions(lines, PNG, { x: 0, y: 0, ...PNG }, { covers: [blur], area: FULL_CROP_REGION })),
  ).toBe('above\nbelow\nbeside');
});

// The crop ends at 0.08 and the blur starts at 0.1, so the visible part of "password" is
// uncovered, yet its text would still reveal the rest.
test('a word that a blur hides in part is not offered either after a crop has cut off the blur', () => {
  const blur = { x: 0.1, y: 0.5, width: 0.1, height: 0.1 };
  const area = { x: 0, y: 0, width: 0.08, height: 1 };
  const lines = [word('password', 0, 0.5), word('below', 0, 0.6)];
  expect(joinOcrText(mapTextRegions(lines, PNG, { x: 0, y: 0, ...PNG }, { covers: [blur], area }))).toBe('below');
});
