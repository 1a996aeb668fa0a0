import type { OutputTime, VideoTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import type { Span } from '#render-model/timeline/timeline-spans';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { getTimeMaps, skipCut } from '../document/derived';
import { isSameTime } from '../document/pieces';
import type { RecordingProjectState } from '../document/recording-project';
import { isRearranged } from '../document/segment-edits';
import type { Editor } from '../editor/editor';
import { isVoiceoverRecording } from '../editor/editor-state';
import { getSnapshotSourceTime, getSnapshotTimelineTime } from '../preview/playback-store';

/** Play starts again from the beginning when the playhead is this near the end of the timeline, or of the video. */
const TIMELINE_END_SECONDS = 0.02;
const VIDEO_END_SECONDS = 0.005;
/** The end of a clip is also where the title cards behind it stand. So long before that, the playhead is on the clip. */
export const LAST_MOMENT_SECONDS = 0.001;
/** The playhead may rest on the very end of a title card. */
const CARD_END_SECONDS = 0.001;

export interface SeekOptions {
  /** Lets the playhead into the trimmed-away part of a segment. */
  allowSegmentTrimRange?: Span<VideoTime> | undefined;
  preserveFillerState?: boolean;
  preservePlayback?: boolean;
}

export interface TimelineSeekOptions extends Omit<SeekOptions, 'preserveFillerState'> {
  autoplay?: boolean;
  /** Tells a place on a title card, which has no video time of its own. */
  timelineTime?: OutputTime;
}

/** New cards and overlays have come into view after so long, or in the middle when they are short. */
const ENTRANCE_SECONDS = 1;

const holds = (span: Span | null | undefined, time: number) => !!span && time >= span.startTime && time <= span.endTime;

export type Transport = ReturnType<typeof createTransport>;

/** The commands that move the playhead. None of them moves it while a voiceover is being recorded. */
export function createTransport(editor: Editor) {
  const { store } = editor;
  /** After a click the picture stays at the playhead until the pointer has left the timeline. */
  let isHoverSuppressed = false;
  /** Fields on the stage that hold the focus. They would go away with the moment that they belong to. */
  let typedFields = 0;

  const isLocked = () => isVoiceoverRecording(editor.getState());
  const getPlayheadOutputTime = () =>
    getSnapshotTimelineTime(store.getSnapshot(), editor.getTimeMaps().videoToTimelineTime);
  const playOnNextFrame = () => requestAnimationFrame(() => store.setIsPlaying(true));

  const hasCardIn = (slot: number) =>
    editor.getTimeMaps().validFillerBlocks.some(({ sequenceIndex }) => sequenceIndex === slot);

  /** The time itself where the playhead may rest there, else the nearest edge of a segment. */
  function snap(time: VideoTime): VideoTime {
    const { sortedSegments } = editor.getTimeMaps();
    const { pendingSegmentTrim: trim, allowedTrimRange } = editor.getView();
    const baseline = trim && { startTime: trim.baselineStartTime, endTime: trim.baselineEndTime };
    if (holds(baseline, time) || holds(allowedTrimRange, time)) return time;
    const index = sortedSegments.findIndex(({ endTime }) => time <= endTime);
    const [before, after] = index < 0 ? [sortedSegments.at(-1)] : [sortedSegments[index - 1], sortedSegments[index]];
    if (!after) return before?.endTime ?? time;
    if (time >= after.startTime) return time;
    return before && time - before.endTime <= after.startTime - time ? before.endTime : after.startTime;
  }

  /** Where the playhead rests on the video, not on a card. */
  function snapToVideo(time: VideoTime): VideoTime {
    const target = snap(time);
    const { sortedSegments } = editor.getTimeMaps();
    const index = sortedSegments.findIndex(({ endTime }) => isSameTime(endTime, target));
    const isStart = sortedSegments.some(({ startTime }) => isSameTime(startTime, target));
    return index >= 0 && !isStart && hasCardIn(index + 1) ? target - LAST_MOMENT_SECONDS : target;
  }

  /** A card that closes the timeline still shows at its very end. */
  function keepOnClosingCard(position: OutputTime): OutputTime {
    const { effectiveDuration, isInFillerPeriod } = editor.getTimeMaps();
    const lastMoment = Math.max(0, effectiveDuration - TIME_TOLERANCE_SECONDS);
    return isInFillerPeriod(lastMoment) ? Math.min(position, lastMoment) : position;
  }

  function setTimelinePosition(position: OutputTime, mayBeOnCard = true): void {
    const seekTimelinePos = mayBeOnCard ? keepOnClosingCard(position) : position;
    const isInFillerPeriod = mayBeOnCard && editor.getTimeMaps().isInFillerPeriod(seekTimelinePos);
    store.patch({ isInFillerPeriod, seekTimelinePos });
  }

  function seek(time: VideoTime, options: SeekOptions = {}): VideoTime | undefined {
    if (isLocked()) return undefined;
    editor.setView({ allowedTrimRange: options.allowSegmentTrimRange ?? null });
    const isOnCard = options.preserveFillerState && store.getSnapshot().isInFillerPeriod;
    const target = (isOnCard ? snap : snapToVideo)(clamp(time, 0, editor.getDocument().duration));
    // Pausing reports where playback stopped, which would replace the new place.
    if (!options.preservePlayback) store.setIsPlaying(false);
    if (!isOnCard) setTimelinePosition(editor.getTimeMaps().videoToTimelineTime(target), false);
    store.seekCurrentTime(target);
    // The preview shows the new place, and no longer the moment under the pointer.
    editor.setView({ hoverPreview: null });
    return target;
  }

  /** Moves the playhead by so much footage, or of a title card. What a cut has taken away takes no time. */
  function step(seconds: number): void {
    const { sortedSegments, effectiveDuration, timelineToSourceTime } = editor.getTimeMaps();
    const { currentTime, isInFillerPeriod, seekTimelinePos } = store.getSnapshot();
    if (isInFillerPeriod) {
      const timelineTime = clamp(seekTimelinePos + seconds, 0, effectiveDuration);
      seekFromTimeline(skipCut(editor.getDocument(), timelineToSourceTime(timelineTime)), { timelineTime });
      return;
    }
    const cuts = sortedSegments
      .slice(1)
      .map((after, index) => [sortedSegments[index]!.endTime, after.startTime] as const);
    let time = currentTime + seconds;
    for (const [start, end] of seconds > 0 ? cuts : cuts.reverse()) {
      const isCrossed = seconds > 0 ? currentTime < end && time > start : currentTime > start && time < end;
      if (isCrossed) time += Math.sign(seconds) * (end - start);
    }
    seek(time);
  }

  function jumpTo(time: VideoTime, position: OutputTime): void {
    if (isLocked()) return;
    store.setIsPlaying(false);
    setTimelinePosition(position);
    store.seekCurrentTime(time);
  }

  const jumpToStart = () => jumpTo(editor.getTimeMaps().sortedSegments[0]?.startTime ?? 0, 0);

  function togglePlay(): void {
    const { sortedSegments, effectiveDuration } = editor.getTimeMaps();
    const lastSegment = sortedSegments.at(-1);
    if (isLocked() || !lastSegment) return;
    const { isPlaying, isInFillerPeriod, currentTime } = store.getSnapshot();
    if (isPlaying) {
      store.setIsPlaying(false);
      return;
    }
    const isAtVideoEnd = !isInFillerPeriod && currentTime >= lastSegment.endTime - VIDEO_END_SECONDS;
    const isAtEnd =
      getPlayheadOutputTime() >= effectiveDuration - TIMELINE_END_SECONDS ||
      (isAtVideoEnd && !hasCardIn(sortedSegments.length));
    const next = sortedSegments.find(({ endTime }) => currentTime <= endTime);
    const isInGap = next !== undefined && currentTime < next.startTime;
    const wasHovering = editor.getView().hoverPreview !== null;
    editor.setView({ hoverPreview: null });
    if (isAtEnd) jumpToStart();
    else if (isInGap) seek(next.startTime);
    // The preview gets a frame to show the new place before it plays on from there.
    if (isAtEnd || isInGap || wasHovering) playOnNextFrame();
    else store.setIsPlaying(true);
  }

  function keepPlayheadInSegments(): void {
    const { currentTime, isInFillerPeriod } = store.getSnapshot();
    const time = (isInFillerPeriod ? snap : snapToVideo)(currentTime);
    if (isSameTime(time, currentTime)) return;
    const seekTimelinePos = editor.getTimeMaps().videoToTimelineTime(time);
    store.patch({ currentTime: time, ...(!isInFillerPeriod && { seekTimelinePos }) });
  }

  /** Keeps the playhead at its place on the ruler after clips were moved, when its video time shows other footage. */
  function keepPlaceOnRuler(previous: RecordingProjectState): void {
    const document = editor.getDocument();
    if (isLocked() || !isRearranged(previous, document)) return;
    const { effectiveDuration, timelineToSourceTime } = editor.getTimeMaps();
    const place = getSnapshotTimelineTime(store.getSnapshot(), getTimeMaps(previous).videoToTimelineTime);
    const position = Math.min(place, effectiveDuration);
    setTimelinePosition(position);
    seek(skipCut(document, timelineToSourceTime(position)), { preserveFillerState: true, preservePlayback: true });
  }

  function leaveMissingCard(): void {
    const { isInFillerPeriod, seekTimelinePos: position, currentTime } = store.getSnapshot();
    const maps = editor.getTimeMaps();
    if (!isInFillerPeriod || maps.isInFillerPeriod(position) || maps.isInFillerPeriod(position - CARD_END_SECONDS)) {
      return;
    }
    seek(currentTime);
  }

  function seekFromTimeline(time: VideoTime, options: TimelineSeekOptions = {}): void {
    isHoverSuppressed = true;
    editor.setView({ hoverPreview: null });
    if (isLocked()) return;
    const { autoplay = false, preservePlayback = false, allowSegmentTrimRange } = options;
    const position = options.timelineTime ?? editor.getTimeMaps().videoToTimelineTime(time);
    // Before the new place is set, as in a seek.
    if (!autoplay && !preservePlayback) store.setIsPlaying(false);
    // The end of the last segment, and what was trimmed from it, map into a closing card but are still video.
    setTimelinePosition(position, options.timelineTime !== undefined);
    seek(time, { allowSegmentTrimRange, preserveFillerState: true, preservePlayback: true });
    if (autoplay) playOnNextFrame();
  }

  /** For work on the stage, which must not end under the hand. A voiceover can't wait for it. */
  function holdPicture(): void {
    if (!isLocked()) store.setIsPlaying(false);
  }

  const getEntranceEnd = ({ startTime, endTime }: Span) =>
    startTime + Math.min(ENTRANCE_SECONDS, (endTime - startTime) / 2);

  return {
    togglePlay,
    seek,
    step,
    seekFromTimeline,
    jumpToStart,
    holdPicture,
    getPlayheadOutputTime,
    getPlayheadVideoTime: () => getSnapshotSourceTime(store.getSnapshot(), editor.getTimeMaps().timelineToSourceTime),

    jumpToEnd(): void {
      const { sortedSegments, effectiveDuration } = editor.getTimeMaps();
      jumpTo(sortedSegments.at(-1)?.endTime ?? editor.getDocument().duration, effectiveDuration);
    },

    seekOverlay(time: VideoTime, options?: { autoplay?: boolean }): void {
      const autoplay = options?.autoplay ?? false;
      const target = seek(time, { preservePlayback: options ? autoplay : true });
      if (target !== undefined && autoplay) playOnNextFrame();
    },

    /** Shows a card that was just added. */
    showNewCard(id: string): void {
      const { fillerTimelineRangesById, timelineToSourceTime } = editor.getTimeMaps();
      const range = fillerTimelineRangesById[id];
      if (!range) return;
      const timelineTime = getEntranceEnd({ startTime: range.timelineStart, endTime: range.timelineEnd });
      seekFromTimeline(timelineToSourceTime(timelineTime), { timelineTime });
    },
    /** Shows an overlay that was just added. */
    showNewOverlay: (overlay: Span<VideoTime>) => seekFromTimeline(getEntranceEnd(overlay)),

    /** Gives the function that ends this. */
    beginTypingOnStage(): () => void {
      holdPicture();
      typedFields += 1;
      return () => {
        typedFields -= 1;
      };
    },

    hover(time: OutputTime): void {
      if (isHoverSuppressed || typedFields > 0 || editor.getDragStart() || store.getSnapshot().isPlaying) return;
      const maps = editor.getTimeMaps();
      const timelinePos = keepOnClosingCard(clamp(time, 0, maps.effectiveDuration));
      const previewTime = maps.timelineToSourceTime(timelinePos);
      editor.setView({
        hoverPreview: { timelinePos, previewTime, isInFillerPeriod: maps.isInFillerPeriod(timelinePos) },
      });
    },

    endHover(): void {
      isHoverSuppressed = false;
      editor.setView({ hoverPreview: null });
    },

    onPlaybackEnded(): void {
      const loops = editor.getView().preferences.loopPlayback && !isLocked();
      store.handleMainPreviewPlaybackEnded();
      if (!loops) return;
      jumpToStart();
      playOnNextFrame();
    },

    /** Keeps the playhead on something that exists while the project is edited. Gives the function that ends this. */
    followEdits(): () => void {
      let followed = editor.getDocument();
      const stopFollowingEditor = editor.subscribe(() => {
        const previous = followed;
        followed = editor.getDocument();
        keepPlaceOnRuler(previous);
        keepPlayheadInSegments();
        leaveMissingCard();
      });
      const stopFollowingStore = store.subscribe(() => {
        keepPlayheadInSegments();
        if (store.getSnapshot().isPlaying) editor.setView({ hoverPreview: null });
      });
      return () => {
        stopFollowingEditor();
        stopFollowingStore();
      };
    },
  };
}
