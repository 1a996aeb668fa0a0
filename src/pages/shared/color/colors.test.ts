/*
 * Checks the colour conversions and the pure functions that edit a gradient, without rendering
 * anything. The gradient tests build a small state, apply one or two edits and compare positions,
 * ids or the final report.
 */
import { expect, test } from 'vitest';
import {
  addStop,
  DEFAULT_GRADIENT_STATE,
  type GradientState,
  nearestDirectionIndex,
  normalizeGradientStopIds,
  reportGradient,
  reverseGradient,
} from './gradient-state';
import { hexToHsv, hexToHsvKeepingHue, hsvToHex } from './hsv';

/**
 * The index serves as id and as last hex digit, so a stop can be recognised after sorting. This
 * works for up to ten positions.
 */
const gradientAt = (...positions: number[]): GradientState => ({
  directionIndex: 0,
  stops: positions.map((position, index) => ({ id: `stop-${index}`, color: `#00000${index}`, position })),
});

test.each(['#ff0000', '#c8b40a', '#12ab3f', '#0090ff', '#3e1fdd', '#e0218a', '#808080'])(
  '%s survives the way to hue, saturation and value',
  (hex) => {
    const { h, s, v } = hexToHsv(hex);
    expect(hsvToHex(h, s, v)).toBe(hex);
  },
);

test('shorthands, wrong lengths and the end of the hue circle', () => {
  expect(hexToHsv('#0f0')).toEqual({ h: 1 / 3, s: 1, v: 1 });
  expect(hexToHsv('#12345')).toEqual({ h: 0, s: 0, v: 0 });
  expect(hexToHsvKeepingHue('#fff', 0.4)).toEqual({ h: 0.4, s: 0, v: 1 });
  expect(hsvToHex(1, 1, 1)).toBe('#ff0000');
});

// A new stop goes into the middle of the widest gap, whatever the order of the stops: for 100, 0
// and 20 that is 60. The first of equal gaps wins, and stops without a gap give 50. In the last
// row nothing is added to six stops, or the result would be 52.
test.each([
  [[0, 100], 50],
  [[100, 0, 20], 60],
  [[0, 50, 100], 25],
  [[30, 30], 50],
  [[0, 1, 2, 3, 4, 100], 100],
])('after adding to stops at %j the last one lies at %i', (positions, last) => {
  expect(addStop(gradientAt(...positions)).stops.at(-1)?.position).toBe(last);
});

test('no two stops share an id', () => {
  const twice = {
    ...DEFAULT_GRADIENT_STATE,
    stops: DEFAULT_GRADIENT_STATE.stops.map((stop) => ({ ...stop, id: 'stop-2' })),
  };
  // The first stop keeps the shared id, the second gets the next free one, and the added stop
  // follows.
  expect(addStop(normalizeGradientStopIds(twice)).stops.map(({ id }) => id)).toEqual(['stop-2', 'stop-3', 'stop-4']);
});

// Reversing mirrors the positions, so 0, 30 and 100 become 100, 70 and 0, and the report sorts
// them again. The canvas angle is 90 degrees less than the CSS angle.
test("a report has the stops in order and the canvas's angle", () => {
  expect(reportGradient(reverseGradient(gradientAt(0, 30, 100)))).toMatchObject({
    color: '#000002',
    secondaryColor: '#000000',
    canvasAngle: 90,
    gradientCss: 'linear-gradient(180deg, #000002 0%, #000001 70%, #000000 100%)',
  });
  // Index 0 is 180 degrees and each step adds 45. 350 is nearest to 360, index 4; 202.5 is halfway
  // between 0 and 1 and takes the lower; 100 is nearest to 90, index 6.
  expect([350, 202.5, 100].map(nearestDirectionIndex)).toEqual([4, 0, 6]);
});
