/*
 * Checks the numbers behind a frame's shadow: how the size sets the lengths of its three layers,
 * and how the opacity is divided among them.
 */
import { expect, test } from 'vitest';
import { shadowLayerOpacity, shadowLayersForSize } from './shadow-geometry';

// Sizes -1 and 101 count as 0 and 100. Size 50 gives a first blur of 10 + 50 × 0.36 = 28.
test.each([
  [50, [28, 16, -5.6], [84, 14.4, -8.96], [126, 11.52, -47.88]],
  [-1, [10, 5.7143, -2], [30, 5.1429, -3.2], [45, 4.1143, -17.1]],
  [101, [46, 26.2857, -9.2], [138, 23.6571, -14.72], [207, 18.9257, -78.66]],
])('size %d gives three layers', (size, ...expected) => {
  const layers = shadowLayersForSize(size).map(({ blur, offsetY, spread }) => [blur, offsetY, spread]);
  expect(layers).toEqual(expected.map((layer) => layer.map((length) => expect.closeTo(length, 4))));
});

// For 50: 100 × 0.5 ** 0.7 × 0.9 ≈ 55.4.
test.each([
  [50, [55.4, 15.39, 4.31]],
  [120, [90, 25, 7]],
  [0, [0, 0, 0]],
])('opacity %d is shared among them', (opacity, expected) => {
  const opacities = shadowLayersForSize(50).map((layer) => shadowLayerOpacity(opacity, layer));
  expect(opacities).toEqual(expected.map((share) => expect.closeTo(share, 2)));
});
