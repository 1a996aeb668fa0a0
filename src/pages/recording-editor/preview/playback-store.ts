import type { OutputTime, VideoTime } from '#contracts/base/time-axes';
import { recordEditorPerformanceSample } from '#page-services/diagnostics/editor-performance';
import { clamp } from '#render-model/base/numbers';

export const PREVIEW_FRAME_MS = 1000 / 30;

/** A report this far behind the playhead is a late one. */
const LATE_REPORT_SECONDS = 0.01;
const SAME_CARD_SECONDS = 0.001;

export interface PlaybackSnapshot {
  /** While a title card shows, the boundary that it stands at. */
  readonly currentTime: VideoTime;
  /** As `currentTime`, but it runs on through title cards. */
  readonly overlayTime: number;
  readonly isPlaying: boolean;
  readonly isInFillerPeriod: boolean;
  /** The only true position while a title card shows. */
  readonly seekTimelinePos: OutputTime;
}

export interface PreviewTimeUpdate {
  time: VideoTime;
  /** Seconds into the title cards; absent outside them. */
  fillerElapsed?: number | undefined;
  fillerStartTimelineTime?: OutputTime | undefined;
  overlayTimelineDuration: number;
  videoToTimelineTime: (time: VideoTime) => OutputTime;
}

const INITIAL_SNAPSHOT: PlaybackSnapshot = {
  currentTime: 0,
  overlayTime: 0,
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
  /** Where the title card that plays now began, and the overlay time at that moment. */
  const fillerTimelineBaseRef = { current: null as OutputTime | null };
  const fillerOverlayTimeBaseRef = { current: null as number | null };
  /** How far the overlay time is ahead of the current time. */
  const playbackOverlayOffsetRef = { current: 0 };

  function patch(fields: Partial<PlaybackSnapshot>): void {
    const keys = Object.keys(fields) as (keyof PlaybackSnapshot)[];
    if (keys.every((key) => fields[key] === snapshot[key])) return;
    snapshot = { ...snapshot, ...fields };
    recordEditorPerformanceSample({ metric: 'playback-emit', count: changeListeners.count() });
    changeListeners.call();
  }

  function clearCells(): void {
    fillerTimelineBaseRef.current = null;
    fillerOverlayTimeBaseRef.current = null;
    playbackOverlayOffsetRef.current = 0;
  }

  const isLate = (position: OutputTime, { videoToTimelineTime }: PreviewTimeUpdate) =>
    position < getSnapshotTimelineTime(snapshot, videoToTimelineTime) - LATE_REPORT_SECONDS;

  function takeCardReport(update: PreviewTimeUpdate, elapsed: number): void {
    const { time, fillerStartTimelineTime, overlayTimelineDuration, videoToTimelineTime } = update;
    const knownBase = fillerTimelineBaseRef.current;
    const base = fillerStartTimelineTime ?? knownBase ?? videoToTimelineTime(time);
    if (snapshot.isPlaying && isLate(base + elapsed, update)) return;
    if (knownBase === null || Math.abs(knownBase - base) > SAME_CARD_SECONDS) {
      fillerOverlayTimeBaseRef.current = snapshot.overlayTime;
    }
    fillerTimelineBaseRef.current = base;
    const overlayBase = fillerOverlayTimeBaseRef.current ?? snapshot.overlayTime;
    const overlayTime = clamp(overlayBase + Math.max(0, elapsed), 0, overlayTimelineDuration);
    playbackOverlayOffsetRef.current = overlayTime - time;
    patch({ currentTime: time, isInFillerPeriod: true, overlayTime, seekTimelinePos: base + elapsed });
  }

  function takeVideoReport(update: PreviewTimeUpdate): void {
    const { time, overlayTimelineDuration, videoToTimelineTime } = update;
    const seekTimelinePos = videoToTimelineTime(time);
    if (isLate(seekTimelinePos, update)) return;
    const overlayTime = clamp(time + playbackOverlayOffsetRef.current, 0, overlayTimelineDuration);
    clearCells();
    playbackOverlayOffsetRef.current = overlayTime - time;
    patch({ currentTime: time, overlayTime, isInFillerPeriod: false, seekTimelinePos });
  }

  return {
    fillerTimelineBaseRef,
    fillerOverlayTimeBaseRef,
    playbackOverlayOffsetRef,
    subscribe: changeListeners.add,
    /** Hears a pause while the snapshot still says playing. */
    registerBeforePause: beforePauseListeners.add,
    /** Hears a seek while the snapshot has the new card flags and the old `currentTime`. */
    registerSeek: seekListeners.add,
    getSnapshot: (): PlaybackSnapshot => snapshot,
    patch,
    seekCurrentTime(currentTime: VideoTime): void {
      seekListeners.call(currentTime);
      patch({ currentTime });
    },
    setIsPlaying(isPlaying: boolean): void {
      if (snapshot.isPlaying && !isPlaying) beforePauseListeners.call();
      patch({ isPlaying });
    },
    clearFillerPlaybackState(): void {
      clearCells();
      patch({ isInFillerPeriod: false, seekTimelinePos: 0 });
    },
    reset(): void {
      clearCells();
      patch(INITIAL_SNAPSHOT);
    },
    handleMainPreviewPlaybackEnded(): void {
      patch({ isPlaying: false });
      playbackOverlayOffsetRef.current = 0;
    },
    handleMainPreviewTimeUpdate(update: PreviewTimeUpdate): void {
      if (update.fillerElapsed === undefined) takeVideoReport(update);
      else takeCardReport(update, update.fillerElapsed);
    },
  };
}

export type MainEditorPlaybackController = ReturnType<typeof createPlaybackStore>;
