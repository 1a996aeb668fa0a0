import type { OutputTime, VideoTime } from '#contracts/base/time-axes';
import { recordEditorPerformanceSample } from '#page-services/diagnostics/editor-performance';

export const PREVIEW_FRAME_MS = 1000 / 30;

/** A report this far behind the playhead is a late one. */
const LATE_REPORT_SECONDS = 0.01;

export interface PlaybackSnapshot {
  /** While a title card shows, the boundary that it stands at. */
  readonly currentTime: VideoTime;
  readonly isPlaying: boolean;
  readonly isInFillerPeriod: boolean;
  /** The only true position while a title card shows. */
  readonly seekTimelinePos: OutputTime;
}

export interface PreviewTimeUpdate {
  time: VideoTime;
  /** The output time on a title card; absent outside them. */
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

/** Where the playhead is and whether it moves. Kept outside the components, so that playing doesn't render them all. */
export function createPlaybackStore() {
  let snapshot = INITIAL_SNAPSHOT;
  const changeListeners = createListeners<[]>();
  const beforePauseListeners = createListeners<[]>();
  const seekListeners = createListeners<[time: VideoTime]>();
  let readPictureStart: (() => VideoTime | null) | null = null;

  function patch(fields: Partial<PlaybackSnapshot>): void {
    const keys = Object.keys(fields) as (keyof PlaybackSnapshot)[];
    if (keys.every((key) => fields[key] === snapshot[key])) return;
    snapshot = { ...snapshot, ...fields };
    recordEditorPerformanceSample({ metric: 'playback-emit', count: changeListeners.count() });
    changeListeners.call();
  }

  return {
    subscribe: changeListeners.add,
    /** Hears a pause while the snapshot still says playing. */
    registerBeforePause: beforePauseListeners.add,
    /** Hears a seek while the snapshot has the new card flags and the old `currentTime`. */
    registerSeek: seekListeners.add,
    getSnapshot: (): PlaybackSnapshot => snapshot,
    /** For the preview, which knows the pictures. */
    registerPictureStart(read: () => VideoTime | null): () => void {
      readPictureStart = read;
      return () => {
        readPictureStart = null;
      };
    },
    /** When the picture at the playhead begins, where that can be told. */
    getPictureStart: (): VideoTime | null => readPictureStart?.() ?? null,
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
    /** The end of the video isn't announced as a pause. */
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
