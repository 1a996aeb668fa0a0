/*
 * Creates one clock per component and keeps it in step with the playback store. While paused, it
 * takes the rendered times; during playback, it gets a report for each change in the store, and a
 * seek makes it jump.
 */
import { useEffect, useLayoutEffect, useState } from 'react';
import type { Editor } from '../../editor/editor';
import { PlayheadClock } from './playhead-clock';
import type { PlayheadTimes } from './use-playhead-times';

/** Returns a clock that follows the playback store while the video plays. */
export function usePlayheadClock(editor: Editor, { timelineTime, sourceCurrentTime, isPlaying }: PlayheadTimes) {
  const { store, getTimeMaps } = editor;
  const [clock] = useState(() => new PlayheadClock());

  // Leaves the clock at the last paused position, from which playback then starts.
  useLayoutEffect(() => {
    if (!isPlaying) clock.setPosition({ timelineTime, videoTime: sourceCurrentTime });
  }, [clock, isPlaying, timelineTime, sourceCurrentTime]);

  useEffect(() => {
    if (!isPlaying) return;
    const report = () => {
      const snapshot = store.getSnapshot();
      if (snapshot.isPlaying) clock.report(snapshot, getTimeMaps().videoToTimelineTime, performance.now());
    };
    // A subscription only tells of later changes, so the current snapshot is reported first.
    report();
    return store.subscribe(report);
  }, [clock, store, getTimeMaps, isPlaying]);

  useEffect(
    () =>
      store.registerSeek((videoTime) => {
        const snapshot = store.getSnapshot();
        if (!snapshot.isPlaying) return;
        // In a filler period, the store's own timeline position is used instead of one mapped from
        // the video time.
        const time = snapshot.isInFillerPeriod
          ? snapshot.seekTimelinePos
          : getTimeMaps().videoToTimelineTime(videoTime);
        clock.seekTo({ timelineTime: time, videoTime });
      }),
    [clock, store, getTimeMaps],
  );

  return clock;
}
