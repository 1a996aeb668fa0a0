/*
 * Tests how questions about files are queued by volume, with fake timers in place of real waiting.
 * Questions to the same volume take turns, those to other volumes go ahead, and one that takes too
 * long is answered with null. Its real answer is announced later through a listener.
 */
import { expect, test, vi } from 'vitest';
import { askVolume } from './presence';

test('a network drive that hangs holds one question, and nothing else waits for it', async () => {
  vi.useFakeTimers();
  // Replaced at once by the promise's `resolve`, so the test decides when the slow drive answers.
  let wake = (_answer: string) => {};
  const hanging = new Promise<string>((resolve) => {
    wake = resolve;
  });
  const asked: string[] = [];
  const [onLateAnswer, onLaterAnswer] = [vi.fn(), vi.fn()];
  const ask = (filePath: string, answer: Promise<string> | string = 'there', listener = onLateAnswer) =>
    askVolume(
      filePath,
      async () => {
        // Records a question when it is really put to the volume, not when it is queued.
        asked.push(filePath);
        return answer;
      },
      listener,
    );

  const first = ask('/Volumes/Slow/first.mp4', hanging);
  const second = ask('/Volumes/Slow/second.mp4');
  expect(await ask('/Volumes/Fast/video.mp4')).toBe('there');
  expect(await ask('/Users/ada/video.mp4')).toBe('there');
  expect(asked).not.toContain('/Volumes/Slow/second.mp4');
  await vi.advanceTimersByTimeAsync(10_000);
  // The third question comes after the wait and also gets null, while the first still holds the
  // volume.
  expect([await first, await second, await ask('/Volumes/Slow/third.mp4', 'there', onLaterAnswer)]).toEqual([
    null,
    null,
    null,
  ]);
  expect(asked.filter((filePath) => filePath.startsWith('/Volumes/Slow'))).toEqual(['/Volumes/Slow/first.mp4']);

  expect(onLateAnswer).not.toHaveBeenCalled();
  wake('there');
  // The first two questions share this listener, yet it is called once. The third has its own,
  // which is told as well although its question wasn't put.
  await vi.waitFor(() => expect(onLateAnswer).toHaveBeenCalledOnce());
  expect(onLaterAnswer).toHaveBeenCalledOnce();
  expect(await ask('/Volumes/Slow/fourth.mp4')).toBe('there');
  vi.useRealTimers();
});

test('a volume that always answers late isn’t asked for ever', async () => {
  vi.useFakeTimers();
  let questionCount = 0;
  const ask = (): Promise<unknown> =>
    askVolume(
      '/Volumes/Slow/Videos',
      () => {
        questionCount++;
        // The timer passes its third argument to `resolve`, so each answer comes after five
        // seconds.
        return new Promise((resolve) => setTimeout(resolve, 5000, 'there'));
      },
      () => void ask(),
    );
  void ask();
  await vi.advanceTimersByTimeAsync(60_000);
  // The late answer makes the listener ask once more, and there it ends. Without that limit, a
  // minute would hold about twelve questions of five seconds.
  expect(questionCount).toBe(2);
  vi.useRealTimers();
});

test('a failed question is told to whoever asked it, and the next one has its turn', async () => {
  const failed = askVolume('/Volumes/Disk/a', () => Promise.reject(new Error('damaged')));
  // Queued behind the failing question on the same volume, so it would hang if an error didn't
  // free the queue.
  const next = askVolume('/Volumes/Disk/b', async () => 'there');
  await expect(failed).rejects.toThrow('damaged');
  expect(await next).toBe('there');
});
