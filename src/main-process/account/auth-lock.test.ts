/*
 * Checks the auth lock through its two IPC channels, with doubles for Electron's windows and faked
 * time, so that a minute's wait takes no real minute. registerAuthLock runs once, so the tests
 * that use IPC share one lock. Each openPage call makes a page that can hold the lock or wait for
 * it. A test may end while a page still holds it; destroying the windows afterwards frees it for
 * the next test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { markTrustedWindow } from '../shell/ipc/trusted-senders';
import { BrowserWindow, ipcMain } from '../testing/electron-double';
import { AuthLock, registerAuthLock } from './auth-lock';

registerAuthLock();

function openPage() {
  const window = new BrowserWindow();
  markTrustedWindow(window as never, 'app');
  const page = window.webContents;
  return {
    page,
    acquire: (timeoutMs: unknown) =>
      ipcMain.request(page, 'auth:lock-acquire', [timeoutMs]) as Promise<{ ok: boolean; token: string }>,
    release: (token: unknown) => ipcMain.request(page, 'auth:lock-release', [token]),
  };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  for (const window of BrowserWindow.getAllWindows()) window.destroy();
});

test('pages get the lock in the order in which they ask, each hold with a token of its own', async () => {
  const [first, second, third] = [openPage(), openPage(), openPage()];
  const { token } = await first.acquire(5000);
  const order: string[] = [];
  const next = second.acquire(5000).finally(() => order.push('second'));
  const last = third.acquire(5000).finally(() => order.push('third'));
  // A zero timeout is answered at once and joins no queue, even though this page already waits
  // with another request.
  expect(await third.acquire(0)).toEqual({ ok: false, reason: 'busy' });
  // The token is the current one, but it comes from a page that isn't the holder.
  await expect(second.release(token)).rejects.toThrow('Invalid auth lock owner.');

  await first.release(token);
  const { token: nextToken } = await next;
  expect(order).toEqual(['second']);
  // The token of an ended hold is refused: page and token must both match the present holder.
  await expect(first.release(token)).rejects.toThrow('Invalid auth lock owner.');
  await second.release(nextToken);
  expect(await last).toEqual({ ok: true, token: expect.not.stringContaining(nextToken) });
});

test.each([
  ['as long as it says', 5000, 5000],
  ['a minute at most', 120_000, 60_000],
  ['a minute without a limit', -1, 60_000],
])('a page waits %s, also for itself', async (_case, timeoutMs, expectedMs) => {
  const page = openPage();
  const { token } = await page.acquire(0);
  let failure = '';
  // The handler is attached before the timers advance, because the promise rejects during that
  // advance.
  const wait = page.acquire(timeoutMs).catch(({ message }) => {
    failure = message;
  });
  await vi.advanceTimersByTimeAsync(expectedMs - 1);
  expect(failure).toBe('');
  await vi.advanceTimersByTimeAsync(1);
  await wait;
  expect(failure).toBe('Auth lock timed out.');
  // Releases the lock, which the page must be able to get again, although another request for it has timed out.
  await page.release(token);
  expect(await page.acquire(0)).toMatchObject({ ok: true });
});

test.each([
  ['closes', (page: BrowserWindow['webContents']) => page.destroy()],
  ['dies', (page: BrowserWindow['webContents']) => page.emit('render-process-gone')],
  ['is loaded again', (page: BrowserWindow['webContents']) => page.emit('did-navigate')],
])('a page that %s neither holds the lock nor waits for it', async (_case, end) => {
  const [holder, waiting, last] = [openPage(), openPage(), openPage()];
  await holder.acquire(0);
  // If this request stayed in the queue, it would get the lock before the last page once the
  // holder ends.
  const dropped = expect(waiting.acquire(5000)).rejects.toThrow('Auth renderer closed.');
  const next = last.acquire(5000);
  end(waiting.page);
  await dropped;
  end(holder.page);
  expect(await next).toMatchObject({ ok: true });
});

test.each([undefined, '5000', Number.NaN, Number.POSITIVE_INFINITY])('%s is no time-out', async (timeoutMs) => {
  await expect(openPage().acquire(timeoutMs)).rejects.toThrow('Invalid auth lock timeout.');
});

test('who would not wait at all is told that the lock is busy', async () => {
  // Uses the class directly, because the IPC handler passes a zero timeout to tryAcquire and so
  // never reaches this error.
  const lock = new AuthLock();
  await lock.acquire(1, 0);
  await expect(lock.acquire(2, 0)).rejects.toThrow('Auth lock busy.');
});
