/*
 * Turns the state of the playback store into the two times that the timeline draws: the place on
 * the timeline and the time in the video. Both are floored to frames during playback. The end of a
 * voiceover that is being recorded is derived from the same timeline time, so the clip grows along
 * with the playhead.
 */
import { useEffect, useMemo, useState } from 'react';
import type { OutputTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import type { Span } from '#render-model/timeline/timeline-spans';
import { useMainEditorPlaybackController, useMainEditorPlaybackSelector } from '../preview/playback-context';
import { floorToFrameWhilePlaying } from '../preview/playback-store';
import { EditorTimeline } from './editor-timeline';
import { holdAtStart } from './playhead/playhead-clock';
import type { TimelineProps } from './timeline-props';

const FRAMES_PER_SECOND = 30;

interface EditorTimelineBarProps {
  timeline: TimelineProps;
  /** The voiceover clip that is being made. */
  activeVoiceoverRecordingBase: Span<OutputTime> | null;
  isVoiceoverRecording: boolean;
  getVoiceoverTimelineEndLimit: (startTime: OutputTime) => OutputTime;
}

function useTimelineTime({ effectiveDuration, videoToTimelineTime }: TimelineProps, isPlaying: boolean): OutputTime {
  const store = useMainEditorPlaybackController();
  const liveTime = useMainEditorPlaybackSelector(({ currentTime, isInFillerPeriod, seekTimelinePos, isPlaying }) => {
    // `seekTimelinePos` counts during playback or in a filler period. With a mapped time of 10 and
    // a sought place of 12, the result is 12 in both cases, but 10 when paused outside a filler
    // period.
    const mapped = Math.max(videoToTimelineTime(currentTime), isPlaying ? seekTimelinePos : 0);
    const time = clamp(isInFillerPeriod ? seekTimelinePos : mapped, 0, effectiveDuration);
    return floorToFrameWhilePlaying(time, isPlaying, FRAMES_PER_SECOND);
  });
  const [startTime, setStartTime] = useState(liveTime);
  // Follows the time while paused, so playback begins with the last paused time as its start. The
  // comparison keeps this update during render from looping.
  if (!isPlaying && startTime !== liveTime) setStartTime(liveTime);
  // A seek during playback voids the remembered start by setting it to 0.
  useEffect(() => (isPlaying ? store.registerSeek(() => setStartTime(0)) : undefined), [store, isPlaying]);
  return isPlaying ? Math.min(holdAtStart(liveTime, startTime), effectiveDuration) : liveTime;
}

/** Hands the timeline the times of the playback store, at most 30 times a second. */
export function EditorTimelineBar({
  timeline,
  activeVoiceoverRecordingBase: base,
  ...voiceover
}: EditorTimelineBarProps) {
  const isPlaying = useMainEditorPlaybackSelector((snapshot) => snapshot.isPlaying);
  const sourceCurrentTime = useMainEditorPlaybackSelector((snapshot) =>
    floorToFrameWhilePlaying(snapshot.currentTime, snapshot.isPlaying, FRAMES_PER_SECOND),
  );
  const timelineTime = useTimelineTime(timeline, isPlaying);

  // The clip's end is the playhead, kept between its start and the limit. With a start of 4 and a
  // limit of 9, a playhead at 12 gives 9.
  const grownEnd =
    base && voiceover.isVoiceoverRecording
      ? clamp(timelineTime, base.startTime, voiceover.getVoiceoverTimelineEndLimit(base.startTime))
      : null;
  const recording = useMemo(() => base && { ...base, endTime: grownEnd ?? base.endTime }, [base, grownEnd]);

  return (
    <EditorTimeline
      timeline={timeline}
      timelineTime={timelineTime}
      sourceCurrentTime={sourceCurrentTime}
      isPlaying={isPlaying}
      activeVoiceoverRecording={recording}
    />
  );
}
