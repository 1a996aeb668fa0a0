/*
 * Runs `ShareDeletions` on fake timers to check the order of its calls, the built-in pause, the
 * wording of the single notification and how it gives up during a quit.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ShareDeletions } from './share-deletions';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const DELETED = { ok: true, data: null } as const;
const REFUSED = { ok: false, error: { code: 'NETWORK_ERROR', message: 'Offline.' } } as const;

test('shares that are deleted at once go one after another, with pauses for the service', async () => {
  const startedAt: number[] = [];
  const deletions = new ShareDeletions(() => {});
  const remove = async () => {
    startedAt.push(Date.now());
    return DELETED;
  };
  const all = Promise.all([1, 2, 3].map(() => deletions.add(remove, () => true)));
  expect(deletions.untilDone()).not.toBeNull();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await all).toEqual([DELETED, DELETED, DELETED]);
  // `remove` answers without delay, so the distance between two calls is just the pause of 2500
  // ms.
  expect(startedAt.map((timeMs) => timeMs - startedAt[0]!)).toEqual([0, 2500, 5000]);
  expect(deletions.untilDone()).toBeNull();
});

test('what fails after the page has closed is told once, and the rest is still deleted', async () => {
  const announced: string[] = [];
  const deletions = new ShareDeletions((title) => void announced.push(title));
  let isOpen = true;
  const results = [REFUSED, REFUSED, REFUSED, DELETED].map((result) =>
    deletions.add(
      async () => result,
      () => isOpen,
    ),
  );
  // Only the first refusal is heard. The second deletion can't start until the fake clock moves,
  // and by then the page counts as closed, so the title speaks of 2 links.
  await results[0];
  isOpen = false;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await results[3]).toEqual(DELETED);
  expect(announced).toEqual(['Couldn’t delete 2 shared links']);
});

test('a quit doesn’t wait for a service that is away', async () => {
  const announced: string[] = [];
  const deletions = new ShareDeletions((title) => void announced.push(title));
  const timeOut = () => new Promise<typeof REFUSED>((resolve) => setTimeout(resolve, 30_000, REFUSED));
  for (let count = 0; count < 20; count++) void deletions.add(timeOut, () => false);
  let hasEnded = false;
  void deletions.untilDone()?.then(() => {
    hasEnded = true;
  });
  // The first two calls and the pause between them take 30 + 2.5 + 30 = 62.5 s. After that there
  // is neither a call nor a pause for the other 18, which fail at once and are part of the 20.
  await vi.advanceTimersByTimeAsync(70_000);
  expect(hasEnded).toBe(true);
  expect(announced).toEqual(['Couldn’t delete 20 shared links']);
});
