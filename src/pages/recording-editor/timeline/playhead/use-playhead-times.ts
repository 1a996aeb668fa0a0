/*
 * Derives the playhead's times from the playback store. While playing, they are rounded down to
 * frames inside the selectors, so that the snapshots within one frame select the same value. The
 * last paused time is remembered as the start, and early reports are checked against it until a
 * seek.
 */
import { useEffect, useState } from 'react';
import type { OutputTime, VideoTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import type { TimeMaps } from '#render-model/timeline/time-maps';
import type { Editor } from '../../editor/editor';
import { usePlayback } from '../../editor/use-editor-state';
import { floorToFrameWhilePlaying, type PlaybackSnapshot } from '../../preview/playback-store';
import { ignoreEarlyReport } from './playhead-clock';

const FRAMES_PER_SECOND = 30;

export interface PlayheadTimes {
  timelineTime: OutputTime;
  sourceCurrentTime: VideoTime;
  isPlaying: boolean;
}

/** Returns the playhead's time on the ruler. During playback, it changes at most 30 times a second. */
export function getRulerTime(
  { effectiveDuration, videoToTimelineTime }: TimeMaps,
  { currentTime, isInFillerPeriod, seekTimelinePos, isPlaying }: PlaybackSnapshot,
): OutputTime {
  // During playback, the time can't fall behind the stored timeline position: a mapped 4.9 with a
  // stored 5 gives 5. While paused, it stays 4.9.
  const mapped = Math.max(videoToTimelineTime(currentTime), isPlaying ? seekTimelinePos : 0);
  const time = clamp(isInFillerPeriod ? seekTimelinePos : mapped, 0, effectiveDuration);
  return floorToFrameWhilePlaying(time, isPlaying, FRAMES_PER_SECOND);
}

export const usePlayheadVideoTime = (editor: Editor): VideoTime =>
  usePlayback(editor, ({ currentTime, isPlaying }) =>
    floorToFrameWhilePlaying(currentTime, isPlaying, FRAMES_PER_SECOND),
  );

export function usePlayheadTimes(editor: Editor): PlayheadTimes {
  const { store, getTimeMaps } = editor;
  const isPlaying = usePlayback(editor, (snapshot) => snapshot.isPlaying);
  const sourceCurrentTime = usePlayheadVideoTime(editor);
  const liveTime = usePlayback(editor, (snapshot) => getRulerTime(getTimeMaps(), snapshot));
  const [startTime, setStartTime] = useState(liveTime);
  // Sets state during the render, which React repeats at once. The comparison ends the repetition.
  // During playback, `startTime` keeps the last paused time.
  if (!isPlaying && startTime !== liveTime) setStartTime(liveTime);
  // After a seek during playback, the old start no longer applies, as the target may lie before
  // it.
  useEffect(() => (isPlaying ? store.registerSeek(() => setStartTime(0)) : undefined), [store, isPlaying]);
  // `liveTime` is already within the duration, but `startTime` may be older than the current
  // duration, so the result is capped again.
  const heldTime = Math.min(ignoreEarlyReport(liveTime, startTime), getTimeMaps().effectiveDuration);
  return { timelineTime: isPlaying ? heldTime : liveTime, sourceCurrentTime, isPlaying };
}
