/*
 * Drives the pool with fake elements to check how it switches sources, keeps time and handles
 * playback. A seek on a fake only notes its target until land() is called, so a test can look at
 * the pool between request and arrival. No events fire here, so the tests call
 * resolvePendingSourceIntent themselves. The fixture is rebuilt before each test, since the tests
 * overwrite the elements' fields and the segment list.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { MultiSourceVideo, type PooledMediaElement } from './multi-source-video';

/** A media element whose seeks land when the test says so. */
class Media implements PooledMediaElement {
  time = 0;
  sought: number | null = null;
  duration = 10;
  ended = false;
  muted = false;
  paused = true;
  playbackRate = 1;
  readyState = 4;
  videoWidth = 640;
  videoHeight = 480;
  volume = 1;

  get seeking() {
    return this.sought !== null;
  }
  get currentTime() {
    return this.time;
  }
  /**
   * Leaves time alone, so the old position is still read while the seek is under way.
   */
  set currentTime(time: number) {
    this.sought = time;
  }
  land() {
    this.time = this.sought ?? this.time;
    this.sought = null;
  }
  pause() {
    this.paused = true;
  }
  play() {
    this.paused = false;
    return Promise.resolve();
  }
}

/**
 * The gap of 0.001 s between the two is within the pool's tolerance of 0.002 s, so they count as
 * joined. Video time 6 falls in b and reads source 1 at 6 - 4.001 = 1.999.
 */
const segments = [
  { id: 'a', startTime: 0, endTime: 4, sourceIndex: 0, sourceStartTime: 1, sourceEndTime: 5 },
  { id: 'b', startTime: 4.001, endTime: 9, sourceIndex: 1, sourceStartTime: 0, sourceEndTime: 4.999 },
];

let first: Media;
let second: Media;
let pool: MultiSourceVideo<Media>;
beforeEach(() => {
  [first, second] = [new Media(), new Media()];
  // Source time 3 in segment a is video time 0 + (3 - 1) = 2.
  first.time = 3;
  pool = new MultiSourceVideo([first, second], segments);
});

describe('a jump to another source', () => {
  test('keeps the old picture and time until the new source has arrived', async () => {
    await pool.play();
    pool.currentTime = 6;
    expect(first.paused).toBe(true);
    expect([pool.activeElement, pool.currentTime, pool.pendingTimelineTime]).toEqual([first, 2, 6]);
    expect(pool.resolvePendingSourceIntent(second)).toEqual({ settled: false, playWhenReady: false });
    second.land();
    expect(pool.resolvePendingSourceIntent(second)).toEqual({ settled: true, playWhenReady: false });
    expect(pool.activeElement).toBe(second);
    expect(pool.currentTime).toBeCloseTo(6, 9);
    expect(second.paused).toBe(true);
  });

  test('plays on when asked meanwhile, unless it is paused again', async () => {
    const switchAfter = async (...orders: ('play' | 'pause')[]) => {
      pool.currentTime = 6;
      for (const order of orders) await pool[order]();
      second.land();
      return pool.resolvePendingSourceIntent(second).playWhenReady;
    };
    expect(await switchAfter('play')).toBe(true);
    pool.currentTime = 1;
    first.land();
    pool.resolvePendingSourceIntent(first);
    // Moves the element away from 1.999, where the first switch left it; otherwise the next jump
    // would be done at once, with no switch to wait for.
    second.time = 0;
    expect(await switchAfter('play', 'pause')).toBe(false);
  });

  test('is done at once when the source is there already', () => {
    // This is 0.051 s from the wanted 1.999, within the 0.08 s that count as arrived.
    second.time = 2.05;
    pool.currentTime = 6;
    expect([pool.hasPendingSourceIntent, pool.activeElement]).toEqual([false, second]);
  });

  test('waits for an element that is mounted later', () => {
    pool.updateElements([first, null]);
    pool.playbackRate = 2;
    pool.currentTime = 6;
    expect(pool.retryPendingSourceIntent()).toBe(false);
    pool.updateElements([first, second]);
    expect([second.sought, second.playbackRate]).toEqual([expect.closeTo(1.999, 9), 2]);
    expect([pool.cancelPendingSourceIntent(first), pool.cancelPendingSourceIntent(second)]).toEqual([false, true]);
  });
});

test('playing on at the end of a source goes to the next segment, but not over a gap', async () => {
  first.time = 5;
  first.ended = true;
  await pool.play();
  expect(pool.pendingSourceIndex).toBeNull();
  expect(pool.activeElement).toBe(second);
  // A gap of 0.01 s is over the tolerance, so play() stays with the first element although it has
  // ended.
  pool.updateSegments([segments[0]!, { ...segments[1]!, startTime: 4.01 }]);
  pool.reconcileActiveElement(first);
  await pool.play();
  expect(pool.activeElement).toBe(first);
});

test('the time of a part that plays twice is that of its later showing', () => {
  pool.updateSegments([...segments, { ...segments[0]!, id: 'again', startTime: 20, endTime: 24 }]);
  expect([pool.currentTime, pool.duration]).toEqual([22, 24]);
});

test('a project of one plain recording plays like its element', () => {
  // Without source fields nothing is offset: 6 goes to the element as it is, and the segment's
  // bounds 5 and 7 are ignored.
  pool.updateSegments([{ id: 'plain', startTime: 5, endTime: 7 }]);
  pool.currentTime = 6;
  expect([first.sought, pool.currentTime, pool.duration]).toEqual([6, 3, 10]);
});

test('refused playback is told, an interrupted one is not', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const refuse = (name: string) => {
    first.play = () => Promise.reject(Object.assign(new Error('No.'), { name }));
    return pool.play();
  };
  await refuse('AbortError');
  expect(log).not.toHaveBeenCalled();
  await refuse('NotAllowedError');
  expect(log).toHaveBeenCalledWith('[multi-source-video] play() failed.', expect.any(Error));
  log.mockRestore();
});

test('an empty pool says what is missing', () => {
  expect(() => new MultiSourceVideo([], segments).paused).toThrow('No video source is attached to the playback pool.');
});
