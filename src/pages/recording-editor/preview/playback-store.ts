import type { OutputTime, VideoTime } from '#contracts/base/time-axes';
import { recordEditorPerformanceSample } from '#page-services/diagnostics/editor-performance';

export const PREVIEW_FRAME_MS = 1000 / 30;

/** Position reports that are further behind the playhead are ignored as outdated. */
const LATE_REPORT_SECONDS = 0.01;

export interface PlaybackSnapshot {
  /** Playhead position in video time. During a title card, this is the time of the cut at which the card stands. */
  readonly currentTime: VideoTime;
  readonly isPlaying: boolean;
  readonly isInFillerPeriod: boolean;
  /**
   * Playhead position in output time (the time of the finished video). Only this position is valid during a title card.
   */
  readonly seekTimelinePos: OutputTime;
}

export interface PreviewTimeUpdate {
  time: VideoTime;
  /** Output time on a title card. Undefined elsewhere. */
  fillerTimelineTime?: OutputTime | undefined;
  videoToTimelineTime: (time: VideoTime) => OutputTime;
}

const INITIAL_SNAPSHOT: PlaybackSnapshot = {
  currentTime: 0,
  isPlaying: false,
  isInFillerPeriod: false,
  seekTimelinePos: 0,
};

export const getSnapshotTimelineTime = (
  snapshot: PlaybackSnapshot,
  videoToTimelineTime: (time: VideoTime) => OutputTime,
): OutputTime => (snapshot.isInFillerPeriod ? snapshot.seekTimelinePos : videoToTimelineTime(snapshot.currentTime));

export const getSnapshotSourceTime = (
  snapshot: PlaybackSnapshot,
  timelineToSourceTime: (time: OutputTime) => VideoTime,
): VideoTime => (snapshot.isInFillerPeriod ? timelineToSourceTime(snapshot.seekTimelinePos) : snapshot.currentTime);

export const floorToFrameWhilePlaying = (time: number, isPlaying: boolean, fps: number): number =>
  isPlaying && Number.isFinite(time) ? Math.floor(time * fps) / fps : time;

function createListeners<Arguments extends unknown[]>() {
  const listeners = new Set<(...values: Arguments) => void>();
  return {
    count: () => listeners.size,
    add(listener: (...values: Arguments) => void): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    call(...values: Arguments): void {
      for (const listener of listeners) listener(...values);
    },
  };
}

/**
 * Stores the playhead's position and whether the video plays. Components aren't rendered by it unless they subscribe.
 */
export function createPlaybackStore() {
  let snapshot = INITIAL_SNAPSHOT;
  const changeListeners = createListeners<[]>();
  const beforePauseListeners = createListeners<[]>();
  const seekListeners = createListeners<[time: VideoTime]>();
  let findPictureStart: ((time: VideoTime) => VideoTime | null) | null = null;

  function patch(fields: Partial<PlaybackSnapshot>): void {
    const keys = Object.keys(fields) as (keyof PlaybackSnapshot)[];
    if (keys.every((key) => fields[key] === snapshot[key])) return;
    snapshot = { ...snapshot, ...fields };
    recordEditorPerformanceSample({ metric: 'playback-emit', count: changeListeners.count() });
    changeListeners.call();
  }

  return {
    subscribe: changeListeners.add,
    /** Calls the listener before a pause, while the snapshot still says that the video plays. */
    registerBeforePause: beforePauseListeners.add,
    /** Calls the listener during a seek, before `currentTime` has changed. */
    registerSeek: seekListeners.add,
    getSnapshot: (): PlaybackSnapshot => snapshot,
    /** Registers the function that returns the start of the picture at a time. */
    registerPictureStart(find: (time: VideoTime) => VideoTime | null): () => void {
      findPictureStart = find;
      return () => {
        findPictureStart = null;
      };
    },
    /** Returns the start of the picture at a time, or the time itself if the start is unknown. */
    getPictureStart: (time: VideoTime): VideoTime => findPictureStart?.(time) ?? time,
    patch,
    seekCurrentTime(currentTime: VideoTime): void {
      seekListeners.call(currentTime);
      patch({ currentTime });
    },
    setIsPlaying(isPlaying: boolean): void {
      if (snapshot.isPlaying && !isPlaying) beforePauseListeners.call();
      patch({ isPlaying });
    },
    reset: () => patch(INITIAL_SNAPSHOT),
    /** Ends playback at the end of the timeline. Unlike a pause, this doesn't call the listeners for a pause. */
    handleMainPreviewPlaybackEnded: () => patch({ isPlaying: false }),
    handleMainPreviewTimeUpdate({ time, fillerTimelineTime, videoToTimelineTime }: PreviewTimeUpdate): void {
      const isInFillerPeriod = fillerTimelineTime !== undefined;
      const seekTimelinePos = fillerTimelineTime ?? videoToTimelineTime(time);
      const isLate = seekTimelinePos < getSnapshotTimelineTime(snapshot, videoToTimelineTime) - LATE_REPORT_SECONDS;
      if (isLate && (snapshot.isPlaying || !isInFillerPeriod)) return;
      patch({ currentTime: time, isInFillerPeriod, seekTimelinePos });
    },
  };
}

export type MainEditorPlaybackController = ReturnType<typeof createPlaybackStore>;
