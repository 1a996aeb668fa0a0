/*
 * Checks that `watch` runs its reaction at once, and later in a microtask, so the log is compared
 * before and after awaiting a resolved promise.
 */
import { expect, test } from 'vitest';
import { createTestDock } from './testing/create-test-dock';

test('a reaction sees what has changed together once, and ends before the next one', async () => {
  const dock = createTestDock({ view: 'controls' });
  const log: string[] = [];
  const stop = dock.watch(
    ({ view, countdownActive }) => [view, countdownActive],
    (view, isCounting) => {
      log.push(`${view} ${isCounting}`);
      return () => log.push('end');
    },
  );

  dock.update({ countdownActive: true });
  dock.update({ view: 'recording', countdownActive: false });
  dock.update({ elapsedMs: 250 });
  expect(log).toEqual(['controls false']);
  await Promise.resolve();
  expect(log).toEqual(['controls false', 'end', 'recording false']);

  dock.update({ view: 'picker' });
  // Stopping before the microtask runs ends the current reaction and cancels the queued one, so
  // `picker` is never logged.
  stop();
  await Promise.resolve();
  expect(log).toEqual(['controls false', 'end', 'recording false', 'end']);
});
