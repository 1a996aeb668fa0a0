import type { OutputTime, VideoTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import type { PlaybackSnapshot } from '../../preview/playback-store';
import { EPSILON } from '../geometry/timeline-layout';

const MIN_TICK_GAP_MS = 12.5;
const TICK_MS = 1000 / 60;
const MAX_LEAD_SECONDS = 0.2;
const JUMP_SECONDS = 0.3;

interface Moment {
  timelineTime: OutputTime;
  videoTime: VideoTime;
}

const isSameMoment = (a: Moment, b: Moment) =>
  Math.abs(a.timelineTime - b.timelineTime) <= EPSILON && Math.abs(a.videoTime - b.videoTime) <= EPSILON;

/** Returns the speed of the playhead: faster if it is behind, slower if it is ahead, but never backwards. */
const getRate = (behindSeconds: number) =>
  behindSeconds >= 0 ? Math.min(1.75, 1 + behindSeconds / 0.12) : Math.max(0, 1 + behindSeconds / 0.05);

/**
 * Ignores reports from slightly before the start of playback, which would pull the playhead back. Reports from much
 * earlier are true: a title card plays from its start, or an edit has shortened the video before the playhead.
 */
export const ignoreEarlyReport = (time: OutputTime, startTime: OutputTime): OutputTime =>
  startTime - time <= JUMP_SECONDS ? Math.max(time, startTime) : time;

/** Turns late and irregular position reports into a time that advances smoothly at the display's refresh rate. */
export class PlayheadClock {
  #anchor: Moment = { timelineTime: 0, videoTime: 0 };
  /**
   * Time of the last position report. Null until the reported time changes, because playback starts with a delay, and
   * the playhead must not run ahead.
   */
  #anchoredAtMs: number | null = null;
  #startTime = 0;
  #isSeeking = false;
  #shown: { time: number; atMs: number } | null = null;
  #tickMs: number | null = null;

  /** Sets the position from which playback starts or continues. */
  setPosition(moment: Moment): void {
    this.#anchor = moment;
    this.#anchoredAtMs = null;
    this.#startTime = moment.timelineTime;
    this.#isSeeking = false;
    this.#shown = null;
    this.#tickMs = null;
  }

  seekTo(moment: Moment): void {
    this.setPosition(moment);
    this.#isSeeking = true;
  }

  report(snapshot: PlaybackSnapshot, toTimelineTime: (time: VideoTime) => OutputTime, nowMs: number): void {
    const { currentTime, isInFillerPeriod, seekTimelinePos } = snapshot;
    if (this.#isSeeking) {
      const cardHasAdvanced = isInFillerPeriod && seekTimelinePos > this.#anchor.timelineTime + EPSILON;
      if (Math.abs(currentTime - this.#anchor.videoTime) <= EPSILON && !cardHasAdvanced) return;
      this.#isSeeking = false;
    }
    const reported = isInFillerPeriod ? seekTimelinePos : Math.max(toTimelineTime(currentTime), seekTimelinePos);
    const moment = { timelineTime: ignoreEarlyReport(reported, this.#startTime), videoTime: currentTime };
    if (this.#anchoredAtMs === null && isSameMoment(moment, this.#anchor)) return;
    this.#anchor = moment;
    this.#anchoredAtMs = nowMs;
  }

  /** Returns the time to show in this frame, or null if the frame follows too soon after the last one. */
  tick(nowMs: number, duration: number): OutputTime | null {
    const sinceTickMs = nowMs - (this.#tickMs ?? Number.NEGATIVE_INFINITY);
    if (sinceTickMs < MIN_TICK_GAP_MS) return null;
    this.#tickMs = sinceTickMs >= 2 * TICK_MS ? nowMs : nowMs - sinceTickMs + TICK_MS;

    const lead = this.#anchoredAtMs === null ? 0 : clamp((nowMs - this.#anchoredAtMs) / 1000, 0, MAX_LEAD_SECONDS);
    let time = clamp(this.#anchor.timelineTime + lead, 0, duration);
    const shown = this.#shown;
    if (this.#anchoredAtMs !== null && shown && Math.abs(time - shown.time) <= JUMP_SECONDS) {
      const seconds = clamp((nowMs - shown.atMs) / 1000, 0, 0.1);
      time = clamp(shown.time + getRate(time - shown.time) * seconds, 0, duration);
    }
    this.#shown = { time, atMs: nowMs };
    return time;
  }
}
