/*
 * Paints title card backgrounds on a canvas and reads pixels back to check them.
 */
import { expect, test } from 'vitest';
import { createTestCanvas } from '../testing/canvas';
import { drawFillerBackground } from './filler-blocks';

test('a title card is filled with its gradient, or with the fallback', () => {
  const { context, pixel } = createTestCanvas(200, 100);
  const size = { width: 200, height: 100 };
  const redAt = (x: number, y: number) => pixel(x, y)[0]!;
  const card = { id: 'card', sequenceIndex: 0, duration: 1, backgroundColor: '#000000', backgroundGradientAngle: 0 };
  drawFillerBackground(context, { ...card, backgroundSecondaryColor: '#FF0000' }, size, 'white');
  // The gradient reaches about 112 pixels to either side of the centre, beyond the edges, so red
  // is about 16 here and 239 near the right edge.
  expect(redAt(2, 50)).toBeLessThan(25);
  expect(redAt(197, 50)).toBeGreaterThan(230);
  expect(Math.abs(redAt(100, 2) - 128)).toBeLessThan(4);
  // Without a second colour, the fallback wins over the card's own black.
  drawFillerBackground(context, card, size, '#400000');
  expect(redAt(2, 50)).toBe(0x40);
});
