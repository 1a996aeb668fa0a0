/*
 * Checks how answers and errors of the MX lookup become a status. Each test passes its own
 * `resolveMx`, so no name server is asked.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { checkEmailDomain } from './email-domain-check';

afterEach(() => void vi.useRealTimers());

test.each([
  [[{ exchange: 'mail.example.org' }], 'has-mx'],
  [[], 'no-mx'],
  ['ENOTFOUND', 'no-mx'],
  ['ENODATA', 'no-mx'],
  ['ESERVFAIL', 'unknown'],
  ['ECONNREFUSED', 'unknown'],
])('the answer %j means "%s"', async (answer, status) => {
  const resolveMx = vi.fn(async () => {
    // A string in the table stands for an error code, an array for a found answer.
    if (typeof answer === 'string') throw Object.assign(new Error(answer), { code: answer });
    return answer;
  });
  expect(await checkEmailDomain(' ada@example.org ', resolveMx)).toBe(status);
  expect(resolveMx).toHaveBeenCalledExactlyOnceWith('example.org');
});

// The lookup would return an empty list, meaning "no-mx". "unknown" therefore proves that the
// address was rejected before it.
test.each(['a@b.org@example.org', '@example.org', 'ada@', 'ada@example', 7])('%j is not looked up', async (email) => {
  expect(await checkEmailDomain(email, async () => [])).toBe('unknown');
});

test('a name server that stays silent says nothing about the domain', async () => {
  vi.useFakeTimers();
  const status = checkEmailDomain('ada@example.org', () => new Promise(() => {}));
  // Reaches the lookup's time limit of 4000 ms without waiting.
  await vi.advanceTimersByTimeAsync(4000);
  expect(await status).toBe('unknown');
});
