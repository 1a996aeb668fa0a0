/*
 * Checks the order of title cards within a slot and how their stored colours, stops and angles
 * become gradients.
 */
import { expect, test } from 'vitest';
import type { GradientStop } from '#contracts/project/background-settings';
import {
  buildFillerGradientCss,
  compareFillersWithinSequence,
  getFillerGradientStops,
  getNextFillerSequenceOrder,
} from './filler-blocks';

const card = { id: 'card', sequenceIndex: 1, duration: 5 };

test('cards of one slot keep their order, and equal ones go by their id', () => {
  const cards = [
    { ...card, id: 'c', sequenceOrder: 3 },
    { ...card, id: 'b', sequenceOrder: Number.NaN },
    { ...card, id: 'a' },
  ];
  // NaN and a missing order both count as 0, so "a" and "b" tie and their ids decide.
  expect([...cards].sort(compareFillersWithinSequence).map(({ id }) => id)).toEqual(['a', 'b', 'c']);
  // The highest order in slot 1 is 3, so the next is 4. Slot 2 has no cards and starts at 0.
  expect([getNextFillerSequenceOrder(cards, 1), getNextFillerSequenceOrder(cards, 2)]).toEqual([4, 0]);
});

test('a gradient has its stops in order, in colours and positions that a canvas takes', () => {
  // Position 140 is limited to 100 and a missing one becomes 0, which reverses the two stops. The
  // unreadable colour takes the card's own.
  const backgroundGradientStops = [{ color: 'nonsense', position: 140 }, { color: '#abc' } as GradientStop];
  expect(getFillerGradientStops({ ...card, backgroundColor: '#123456', backgroundGradientStops })).toEqual([
    { color: '#AABBCC', position: 0 },
    { color: '#123456', position: 100 },
  ]);
});

test('a second colour makes a gradient, a single stop makes none', () => {
  const single = { ...card, backgroundGradientStops: [{ color: '#fff', position: 0 }] };
  expect(buildFillerGradientCss(single)).toBeUndefined();
  // CSS angles start a quarter turn earlier: 300 + 90 = 390, which wraps to 30.
  expect(buildFillerGradientCss({ ...single, backgroundSecondaryColor: '#ffffff', backgroundGradientAngle: 300 })).toBe(
    'linear-gradient(30deg, #161616 0%, #FFFFFF 100%)',
  );
});
