/*
 * Checks the padding and corner radius around cuts, gaps and short segments, with both values read
 * together at one time.
 */
import { describe, expect, test } from 'vitest';
import { getSegmentBorderRadiusAtTime, getSegmentPaddingAtTime } from './segment-style';

const a = { id: 'a', startTime: 0, endTime: 4 };
const b = { id: 'b', startTime: 4, endTime: 10 };
/**
 * Segment a has padding 0, which also squares its corners, and b takes the default 64. The list is
 * out of order by default, so the functions have to sort it.
 */
const styleAt = (time: number, segments: Parameters<typeof getSegmentPaddingAtTime>[0]['segments'] = [b, a]) => {
  const common = { segments, segmentPaddingById: { a: 0, b: null }, time };
  return [
    getSegmentPaddingAtTime({ ...common, defaultPadding: 64 }),
    getSegmentBorderRadiusAtTime({ ...common, defaultBorderRadius: 32 }),
  ];
};

describe('the padding and corners after a cut', () => {
  test('ease from those of the segment before', () => {
    expect(styleAt(4.0)).toEqual([0, 0]);
    const [padding, radius] = styleAt(4.4) as [number, number];
    expect(padding).toBeGreaterThan(1);
    expect(padding).toBeLessThan(63);
    // Both values go through the same easing, and 32 is half of 64.
    expect(radius).toBeCloseTo(padding / 2, 9);
    expect(styleAt(4.75)).toEqual([64, 32]);
  });

  test('never fall below 0, which no canvas draws', () => {
    for (let time = 4; time < 4.1; time += 0.001) expect(Math.min(...styleAt(time))).toBeGreaterThanOrEqual(0);
  });

  test('change at once across a gap, unless the two were one segment', () => {
    const later = { ...b, startTime: 5 };
    expect(styleAt(5, [a, later])).toEqual([64, 32]);
    const halves = [
      { ...a, splitBoundaryRight: 'split' },
      { ...later, splitBoundaryLeft: 'split' },
    ];
    expect(styleAt(5, halves)).toEqual([0, 0]);
  });

  test('are the default where a segment has none of its own, whatever it is called', () => {
    // A plain lookup of this id would find the function that objects inherit from their prototype.
    expect(styleAt(9, [{ ...b, id: 'constructor' }])).toEqual([64, 32]);
  });

  test('take the whole of a short segment', () => {
    const short = { ...b, endTime: 4.5 };
    // The transition takes 0.5 s here instead of 0.75 s.
    expect(styleAt(4.45, [a, short])[0]).toBeLessThan(64);
    expect(styleAt(4.5, [a, short])[0]).toBe(64);
  });
});
