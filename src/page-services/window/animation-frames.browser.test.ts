/*
 * Checks that a callback set for two frames runs once, and not at all if called off at once or one
 * frame later.
 */
import { expect, test, vi } from 'vitest';
import { nextFrame } from '../testing/next-frame';
import { afterTwoFrames, twoFrames } from './animation-frames';

test('a callback after two frames can be called off until then', async () => {
  const kept = vi.fn();
  const early = vi.fn();
  const late = vi.fn();
  afterTwoFrames(kept);
  afterTwoFrames(early)();
  const callOff = afterTwoFrames(late);
  await nextFrame();
  // One frame is still too early.
  expect(kept).not.toHaveBeenCalled();
  callOff();
  await twoFrames();
  expect([kept, early, late].map(({ mock }) => mock.calls.length)).toEqual([1, 0, 0]);
});
