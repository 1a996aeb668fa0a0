import type { OutputTime, VideoTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import type { Span } from '#render-model/timeline/timeline-spans';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { getTimeMaps, getVideoFootage, skipCut } from '../document/derived';
import { isSameTime } from '../document/pieces';
import type { RecordingProjectState } from '../document/recording-project';
import { isRearranged } from '../document/segment-edits';
import type { Editor } from '../editor/editor';
import { isVoiceoverRecording } from '../editor/editor-state';
import { getSnapshotSourceTime, getSnapshotTimelineTime } from '../preview/playback-store';

/** Distance from the end of the timeline or video at which Play starts again from the beginning. */
const TIMELINE_END_SECONDS = 0.02;
const VIDEO_END_SECONDS = 0.005;
/**
 * The end of a clip is also the time of the title cards behind it. To be on the clip, the playhead must be this much
 * earlier.
 */
export const LAST_MOMENT_SECONDS = 0.001;
/** Tolerance for a playhead at the very end of a title card. */
const CARD_END_SECONDS = 0.001;

export interface SeekOptions {
  /** Trimmed footage of a segment in which the playhead may stay. */
  allowSegmentTrimRange?: Span<VideoTime> | undefined;
  preserveFillerState?: boolean;
  preservePlayback?: boolean;
}

export interface TimelineSeekOptions extends Omit<SeekOptions, 'preserveFillerState'> {
  autoplay?: boolean;
  /** Position on the timeline. Needed on title cards, which have no video time of their own. */
  timelineTime?: OutputTime;
}

/** Time after which a new title card or overlay has faded in. Short ones are shown at their middle instead. */
const ENTRANCE_SECONDS = 1;

const isWithin = (span: Span | null | undefined, time: number) =>
  !!span && time >= span.startTime && time <= span.endTime;

export type Transport = ReturnType<typeof createTransport>;

/** Creates the commands that move the playhead. They do nothing while a voiceover is being recorded. */
export function createTransport(editor: Editor) {
  const { store } = editor;
  /** True after a click on the timeline, until the pointer leaves it. The preview then shows the playhead's frame. */
  let isHoverSuppressed = false;
  /** Number of focused text fields on the stage. Showing another frame would remove them. */
  let focusedFieldCount = 0;

  const isLocked = () => isVoiceoverRecording(editor.getState());
  const getPlayheadOutputTime = () =>
    getSnapshotTimelineTime(store.getSnapshot(), editor.getTimeMaps().videoToTimelineTime);
  const playOnNextFrame = () => requestAnimationFrame(() => store.setIsPlaying(true));

  const hasCardIn = (slot: number) =>
    editor.getTimeMaps().validFillerBlocks.some(({ sequenceIndex }) => sequenceIndex === slot);

  /** Returns the time if the playhead may stay there, otherwise the nearest edge of a segment. */
  function snap(time: VideoTime): VideoTime {
    const { sortedSegments } = editor.getTimeMaps();
    const { pendingSegmentTrim: trim, allowedTrimRange } = editor.getView();
    const baseline = trim && { startTime: trim.baselineStartTime, endTime: trim.baselineEndTime };
    if (isWithin(baseline, time) || isWithin(allowedTrimRange, time)) return time;
    const index = sortedSegments.findIndex(({ endTime }) => time <= endTime);
    const [before, after] = index < 0 ? [sortedSegments.at(-1)] : [sortedSegments[index - 1], sortedSegments[index]];
    if (!after) return before?.endTime ?? time;
    if (time >= after.startTime) return time;
    return before && time - before.endTime <= after.startTime - time ? before.endTime : after.startTime;
  }

  /** Returns the nearest time at which the playhead is on a clip, and not on the title card behind it. */
  function snapToVideo(time: VideoTime): VideoTime {
    const target = snap(time);
    const { sortedSegments } = editor.getTimeMaps();
    const index = sortedSegments.findIndex(({ endTime }) => isSameTime(endTime, target));
    const isStart = sortedSegments.some(({ startTime }) => isSameTime(startTime, target));
    return index >= 0 && !isStart && hasCardIn(index + 1) ? target - LAST_MOMENT_SECONDS : target;
  }

  /** Moves a position at the very end of the timeline back to its last title card, so that the card stays visible. */
  function keepOnLastCard(position: OutputTime): OutputTime {
    const { effectiveDuration, isInFillerPeriod } = editor.getTimeMaps();
    const lastMoment = Math.max(0, effectiveDuration - TIME_TOLERANCE_SECONDS);
    return isInFillerPeriod(lastMoment) ? Math.min(position, lastMoment) : position;
  }

  function setTimelinePosition(position: OutputTime, mayBeOnCard = true): void {
    const seekTimelinePos = mayBeOnCard ? keepOnLastCard(position) : position;
    const isInFillerPeriod = mayBeOnCard && editor.getTimeMaps().isInFillerPeriod(seekTimelinePos);
    store.patch({ isInFillerPeriod, seekTimelinePos });
  }

  function seek(time: VideoTime, options: SeekOptions = {}): VideoTime | undefined {
    if (isLocked()) return undefined;
    editor.setView({ allowedTrimRange: options.allowSegmentTrimRange ?? null });
    const isOnCard = options.preserveFillerState && store.getSnapshot().isInFillerPeriod;
    const target = (isOnCard ? snap : snapToVideo)(clamp(time, 0, editor.getDocument().duration));
    // Pauses before the new position is set. Pausing reports the time at which playback stopped, which would overwrite
    // that position.
    if (!options.preservePlayback) store.setIsPlaying(false);
    if (!isOnCard) setTimelinePosition(editor.getTimeMaps().videoToTimelineTime(target), false);
    store.seekCurrentTime(target);
    // Hides the frame under the pointer, because the preview must show the new position.
    editor.setView({ hoverPreview: null });
    return target;
  }

  /** Moves the playhead by seconds of footage or of a title card. Skips footage that was cut out. */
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
    // Waits for a frame in which the preview shows the new position, before playback starts there.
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

  /**
   * Keeps the playhead's position on the timeline after clips were moved, although its video time now shows other
   * footage.
   */
  function keepTimelinePosition(previous: RecordingProjectState): void {
    const document = editor.getDocument();
    if (isLocked() || !isRearranged(previous, document)) return;
    const { effectiveDuration, timelineToSourceTime } = editor.getTimeMaps();
    const place = getSnapshotTimelineTime(store.getSnapshot(), getTimeMaps(previous).videoToTimelineTime);
    const position = Math.min(place, effectiveDuration);
    setTimelinePosition(position);
    seek(skipCut(document, timelineToSourceTime(position)), { preserveFillerState: true, preservePlayback: true });
  }

  function leaveDeletedCard(): void {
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
    // Pauses before the new position is set. Pausing reports the time at which playback stopped, which would overwrite
    // that position.
    if (!autoplay && !preservePlayback) store.setIsPlaying(false);
    // Without `timelineTime`, the position is on the video, although a title card may begin at the same time.
    setTimelinePosition(position, options.timelineTime !== undefined);
    seek(time, { allowSegmentTrimRange, preserveFillerState: true, preservePlayback: true });
    if (autoplay) playOnNextFrame();
  }

  /**
   * Pauses playback, so that the frame stays while the user works on it. A voiceover that is being recorded continues.
   */
  function pauseForEditing(): void {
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
    pauseForEditing,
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

    /** Moves the playhead to where a new title card is fully visible. */
    showNewCard(id: string): void {
      const { fillerTimelineRangesById, timelineToSourceTime } = editor.getTimeMaps();
      const range = fillerTimelineRangesById[id];
      if (!range) return;
      const timelineTime = getEntranceEnd({ startTime: range.timelineStart, endTime: range.timelineEnd });
      seekFromTimeline(timelineToSourceTime(timelineTime), { timelineTime });
    },
    /** Moves the playhead to where a new overlay is fully visible. */
    showNewOverlay(overlay: Span<VideoTime>): void {
      const { findParts, toTime } = getVideoFootage(editor.getDocument());
      const [shown] = findParts(overlay);
      if (shown) seekFromTimeline(toTime({ ...shown, startTime: getEntranceEnd(shown) }).startTime);
    },

    /** Keeps the displayed frame while a text field on the stage has the focus. Returns a function that ends this. */
    beginTypingOnStage(): () => void {
      pauseForEditing();
      focusedFieldCount += 1;
      return () => {
        focusedFieldCount -= 1;
      };
    },

    hover(time: OutputTime): void {
      if (isHoverSuppressed || focusedFieldCount > 0 || editor.getDragStart() || store.getSnapshot().isPlaying) return;
      const maps = editor.getTimeMaps();
      const timelinePos = keepOnLastCard(clamp(time, 0, maps.effectiveDuration));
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

    /** Keeps the playhead on an existing segment or title card after each edit. Returns a function that ends this. */
    followEdits(): () => void {
      let followed = editor.getDocument();
      const stopFollowingEditor = editor.subscribe(() => {
        const previous = followed;
        followed = editor.getDocument();
        keepTimelinePosition(previous);
        keepPlayheadInSegments();
        leaveDeletedCard();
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
