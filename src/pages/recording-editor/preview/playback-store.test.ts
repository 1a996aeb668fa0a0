/*
 * Tests through listeners which position reports move the playhead and which stops are announced
 * as a pause.
 */
import { expect, test, vi } from 'vitest';
import { createPlaybackStore, type PreviewTimeUpdate } from './playback-store';

function setUp(isPlaying: boolean) {
  const store = createPlaybackStore();
  store.patch({ currentTime: 5, isPlaying });
  const report = (update: Pick<PreviewTimeUpdate, 'time'> & Partial<PreviewTimeUpdate>) =>
    store.handleMainPreviewTimeUpdate({
      // Video time and output time are the same here, so the playhead stands at 5 on both axes.
      videoToTimelineTime: (time) => time as number,
      ...update,
    });
  return { store, report };
}

const onCard = (fillerTimelineTime: number) => ({ time: 5, fillerTimelineTime });

// Up to 0.01 seconds behind 5 is tolerated: 4.995 passes, 4.98 doesn't. A card's report at 2 is
// late too, but refused only during playback.
test.each([
  ['a report from a moment ago', false, { time: 4.995 }, true],
  ['a late report', false, { time: 4.98 }, false],
  ['a late report from a card, while playing', true, onCard(2), false],
  ['a report from an earlier card, while paused', false, onCard(2), true],
])('%s', (_, isPlaying, update, isTaken) => {
  const { store, report } = setUp(isPlaying);
  const onChange = vi.fn();
  store.subscribe(onChange);
  report(update);
  expect(onChange).toHaveBeenCalledTimes(Number(isTaken));
});

test('only a pause by a command is announced, and while the store still says playing', () => {
  const { store } = setUp(true);
  const heard: boolean[] = [];
  store.registerBeforePause(() => heard.push(store.getSnapshot().isPlaying));
  // Only this call is announced: the next finds the store already paused, and the end of playback
  // skips the pause listeners.
  store.setIsPlaying(false);
  store.setIsPlaying(false);
  store.setIsPlaying(true);
  store.handleMainPreviewPlaybackEnded();
  expect(heard).toEqual([true]);
});
