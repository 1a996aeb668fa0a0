/*
 * Runs `ShareChanges` on fake timers to check the order of its calls, the pauses, the single
 * announcement of failures and how it gives up during a quit.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ShareChanges } from './share-changes';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const DONE = { ok: true, data: null } as const;
const REFUSED = { ok: false, error: { code: 'NETWORK_ERROR', message: 'Offline.' } } as const;

test('changes that are made at once go one after another, with pauses for the service', async () => {
  const startedAt: number[] = [];
  const changes = new ShareChanges(() => {}, 2500);
  const send = () => {
    startedAt.push(Date.now());
    return new Promise<typeof DONE>((resolve) => setTimeout(resolve, 1000, DONE));
  };
  const all = Promise.all([1, 2, 3].map(() => changes.add(send, () => true)));
  expect(changes.untilDone()).not.toBeNull();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await all).toEqual([DONE, DONE, DONE]);
  // A call takes 1000 ms, and the pause of 2500 ms starts only once it has settled, so the calls
  // begin 3500 ms apart.
  expect(startedAt.map((timeMs) => timeMs - startedAt[0]!)).toEqual([0, 3500, 7000]);
  expect(changes.untilDone()).toBeNull();
});

test('what fails after the page has closed is told once, and the rest is still sent', async () => {
  const announced: number[] = [];
  const changes = new ShareChanges((count) => void announced.push(count));
  let isOpen = true;
  const results = [REFUSED, REFUSED, REFUSED, DONE].map((result) =>
    changes.add(
      async () => result,
      () => isOpen,
    ),
  );
  // The first refusal arrives while the page is open, so it isn't counted. The next change waits
  // for a timer, which can't fire before `isOpen` turns false. That leaves two unheard failures.
  await results[0];
  isOpen = false;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await results[3]).toEqual(DONE);
  expect(announced).toEqual([2]);
});

test('a quit doesn’t wait for a service that is away', async () => {
  const announced: number[] = [];
  const changes = new ShareChanges((count) => void announced.push(count));
  const timeOut = () => new Promise<typeof REFUSED>((resolve) => setTimeout(resolve, 30_000, REFUSED));
  for (let count = 0; count < 20; count++) void changes.add(timeOut, () => false);
  let hasEnded = false;
  void changes.untilDone()?.then(() => {
    hasEnded = true;
  });
  // Two calls fail after 30 s each, which makes 60 s. The other 18 changes are then refused
  // without a call but still count as failures, hence 20.
  await vi.advanceTimersByTimeAsync(70_000);
  expect(hasEnded).toBe(true);
  expect(announced).toEqual([20]);
});
