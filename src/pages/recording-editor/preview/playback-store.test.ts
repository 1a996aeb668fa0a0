import { expect, test, vi } from 'vitest';
import { createPlaybackStore, type PreviewTimeUpdate } from './playback-store';

function setUp(isPlaying: boolean) {
  const store = createPlaybackStore();
  store.patch({ currentTime: 5, overlayTime: 5, isPlaying });
  const report = (update: Pick<PreviewTimeUpdate, 'time'> & Partial<PreviewTimeUpdate>) =>
    store.handleMainPreviewTimeUpdate({
      overlayTimelineDuration: 10,
      videoToTimelineTime: (time) => time as number,
      ...update,
    });
  return { store, report };
}

const onCard = (start: number, fillerElapsed: number) => ({ time: 5, fillerStartTimelineTime: start, fillerElapsed });

test.each([
  ['a report from a moment ago', false, { time: 4.995 }, true],
  ['a late report', false, { time: 4.98 }, false],
  ['a late report from a card, while playing', true, onCard(1, 1), false],
  ['a report from an earlier card, while paused', false, onCard(1, 1), true],
])('%s', (_, isPlaying, update, isTaken) => {
  const { store, report } = setUp(isPlaying);
  const onChange = vi.fn();
  store.subscribe(onChange);
  report(update);
  expect(onChange).toHaveBeenCalledTimes(Number(isTaken));
});

test('the overlay time runs on through a card and keeps its lead, up to the duration', () => {
  const { store, report } = setUp(true);
  const overlayTimes = [onCard(5, 1), onCard(5, 2), { time: 7.5 }, { time: 9 }].map((update) => {
    report(update);
    return store.getSnapshot().overlayTime;
  });
  expect(overlayTimes).toEqual([6, 7, 9.5, 10]);
});

test('only a pause by a command is announced, and while the store still says playing', () => {
  const { store } = setUp(true);
  const heard: boolean[] = [];
  store.registerBeforePause(() => heard.push(store.getSnapshot().isPlaying));
  store.setIsPlaying(false);
  store.setIsPlaying(false);
  store.setIsPlaying(true);
  store.handleMainPreviewPlaybackEnded();
  expect(heard).toEqual([true]);
});
