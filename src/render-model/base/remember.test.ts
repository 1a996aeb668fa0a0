/*
 * Checks that the order of use, not of insertion, decides which result is dropped.
 */
import { expect, test } from 'vitest';
import { rememberRecent } from './remember';

test('what belongs to the records in use is kept, and that of the oldest is worked out again', () => {
  const [first, second, third] = [{ value: 1 }, { value: 2 }, { value: 3 }];
  let builds = 0;
  const describe = rememberRecent((record: typeof first) => ({ value: record.value, build: ++builds }), 2);
  const kept = describe(first);
  describe(second);
  // This use moves `first` ahead of `second`, so `third` pushes out `second`, whose next result is
  // build 4.
  expect(describe(first)).toBe(kept);
  expect(describe(third)).toEqual({ value: 3, build: 3 });
  expect(describe(first)).toBe(kept);
  expect(describe(second)).toEqual({ value: 2, build: 4 });
});
