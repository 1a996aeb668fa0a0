/*
 * Feeds invented progress curves to a `ProgressMeter` and checks how the bar moves and how the
 * time left falls. The time is passed to each tick as a number, so the tests need neither timers
 * nor waiting.
 */
import { expect, test } from 'vitest';
import { ProgressMeter } from './progress-meter';

/** Returns all values of a progress meter that is updated ten times per second. */
function watch(isNative: boolean, seconds: number, progressAt: (seconds: number) => number) {
  const meter = new ProgressMeter({ seconds: 30, isNative }, 0);
  return Array.from({ length: 10 * seconds + 1 }, (_, tick) => {
    meter.report(progressAt(tick / 10));
    meter.tick(100 * tick);
    return meter.reading;
  });
}

test('the bar glides after leaps, ignores a step back and stops short of the end', () => {
  const percents = watch(false, 8, (time) => (time < 1 ? 0 : time < 2 ? 0.6 : time < 3 ? 0.2 : 0.995)).map(
    ({ percent }) => percent,
  );
  const moves = percents.slice(1).map((percent, index) => percent - percents[index]!);
  expect(Math.min(...moves)).toBe(0);
  // The leap from 0 to 60 % is the hardest case. A tick of 0.1 s covers about 20 % of the
  // distance, so the bar moves by about 12 points.
  expect(Math.max(...moves)).toBeLessThan(13);
  expect(Math.round(percents.at(-1)!)).toBe(99);
});

// The estimate is 30 s. The quick export is at 10 / 15 after ten seconds, which leaves 5 s. The
// slow one is at 2 % and would need 490 s more, but the countdown ignores that and arrives at 20.
test.each<[string, boolean, (seconds: number) => number, number]>([
  ['follows the estimate while the helper starts', true, () => 0.1, 20],
  ['is over when the helper has drawn its frames', true, () => 0.9, 0],
  ['falls to the pace of a quick export', false, (time) => time / 15, 5],
  ['never rises for a slow one', false, (time) => time / 500, 20],
  ['stays at a second until the end', false, () => 0.99, 1],
])('the time left %s', (_, isNative, progressAt, afterTenSeconds) => {
  expect(watch(isNative, 10, progressAt).at(-1)!.secondsLeft).toBeCloseTo(afterTenSeconds, 0);
});
