import { useEffect, useEffectEvent, useLayoutEffect, useState } from 'react';
import { useMainEditorPlaybackController } from '../../preview/playback-context';
import type { EditorTimelineProps } from '../timeline-props';
import { PlayheadClock } from './playhead-clock';

type Times = Pick<EditorTimelineProps, 'timelineTime' | 'sourceCurrentTime' | 'isPlaying' | 'videoToTimelineTime'>;

/** A clock that follows the playback store while it plays. */
export function usePlayheadClock({ timelineTime, sourceCurrentTime, isPlaying, videoToTimelineTime }: Times) {
  const store = useMainEditorPlaybackController();
  const [clock] = useState(() => new PlayheadClock());
  const toTimelineTime = useEffectEvent(videoToTimelineTime);

  useLayoutEffect(() => {
    if (!isPlaying) clock.restAt({ timelineTime, videoTime: sourceCurrentTime });
  }, [clock, isPlaying, timelineTime, sourceCurrentTime]);

  useEffect(() => {
    if (!isPlaying) return;
    const report = () => {
      const snapshot = store.getSnapshot();
      if (snapshot.isPlaying) clock.report(snapshot, (time) => toTimelineTime(time), performance.now());
    };
    report();
    return store.subscribe(report);
  }, [clock, store, isPlaying]);

  useEffect(
    () =>
      store.registerSeek((videoTime) => {
        const snapshot = store.getSnapshot();
        if (!snapshot.isPlaying) return;
        const time = snapshot.isInFillerPeriod ? snapshot.seekTimelinePos : toTimelineTime(videoTime);
        clock.seekTo({ timelineTime: time, videoTime });
      }),
    [clock, store],
  );

  return clock;
}
