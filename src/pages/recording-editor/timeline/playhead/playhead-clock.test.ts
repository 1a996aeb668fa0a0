/*
 * Tests PlayheadClock with reports and frame times passed in by hand, so the results don't depend
 * on a real timer. The helper start maps video time directly to timeline time and uses a duration
 * of 60 seconds.
 */
import { expect, test } from 'vitest';
import { PlayheadClock } from './playhead-clock';

/** Creates a clock whose playback starts at 10 seconds. */
function start() {
  const clock = new PlayheadClock();
  clock.setPosition({ timelineTime: 10, videoTime: 10 });
  const report = (currentTime: number, atMs: number) =>
    clock.report(
      { currentTime, isPlaying: true, isInFillerPeriod: false, seekTimelinePos: 0 },
      (time: number) => time,
      atMs,
    );
  return { clock, report, at: (ms: number) => clock.tick(ms, 60) };
}

test('the playhead waits until the reported time moves, and then leads it by at most a fifth of a second', () => {
  const { report, at } = start();
  report(10, 0);
  expect(at(400)).toBe(10);
  report(10.5, 500);
  // The lead of one second is cut to 0.2. The step from 10 to 10.7 exceeds JUMP_SECONDS, so it is
  // shown without smoothing.
  expect(at(1500)).toBeCloseTo(10.7);
});

test('reports that come late and unevenly give a playhead that never runs back and stays close', () => {
  const { report, at } = start();
  const delaysMs = [40, 0, 70, 10, 90, 0, 30];
  let shown = 10;
  for (let frame = 1; frame < 200; frame += 1) {
    const nowMs = (frame * 1000) / 60;
    if (frame % 3 === 1) report(10 + (nowMs - delaysMs[frame % 7]!) / 1000, nowMs);
    const time = at(nowMs)!;
    expect(time - shown).toBeGreaterThanOrEqual(0);
    // The playhead's rate is at most 1.75, and the rest is room for rounding.
    expect(time - shown).toBeLessThan(1.76 / 60);
    expect(Math.abs(10 + nowMs / 1000 - time)).toBeLessThan(0.1);
    shown = time;
  }
});

test('a seek backwards shows its target at once, and holds it until playback has gone on from there', () => {
  const { clock, report, at } = start();
  report(10.1, 100);
  at(100);
  clock.seekTo({ timelineTime: 3, videoTime: 3 });
  report(3, 120);
  // The report at 120 ms only repeats the target, so the seek is still pending.
  expect(at(300)).toBe(3);
  report(3.5, 800);
  expect(at(800)).toBeCloseTo(3.5);
});

test('on a fast display every other frame is left out', () => {
  const { at } = start();
  // Frames 8.3 ms apart fall below the minimum gap of 12.5 ms, but two together pass it.
  expect([0, 1, 2, 3, 4].map((frame) => at((frame * 1000) / 120) !== null)).toEqual([true, false, true, false, true]);
});
