import { expect, test } from 'vitest';
import { rememberRecent } from './remember';

test('what belongs to the records in use is kept, and that of the oldest is worked out again', () => {
  const [first, second, third] = [{ value: 1 }, { value: 2 }, { value: 3 }];
  let builds = 0;
  const build = (a: typeof first, b: typeof first) => ({ sum: a.value + b.value, build: ++builds });
  const sum = rememberRecent(build, 2);
  const kept = sum(first, second);
  sum(first, third);
  expect(sum(first, second)).toBe(kept);
  expect(sum(second, third)).toEqual({ sum: 5, build: 3 });
  expect(sum(first, second)).toBe(kept);
  expect(sum(first, third)).toEqual({ sum: 4, build: 4 });
});
