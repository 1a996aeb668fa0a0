/*
 * Turns the presses in a cursor track into a list of clicks and finds, for a given time, the click
 * that should attract the zoomed view. The constructor cuts the list to one window and crop; the
 * lookups then share a remembered position in it. Searches stop at the first click that is too
 * late, so the list must stay in order of time.
 */
import type { CropRegion, Point } from '#contracts/base/geometry';
import type { RecordingTimeMs } from '#contracts/base/time-axes';
import type { CursorData } from '#contracts/capture/cursor-data';
import { alignment, difference, lengthOf } from '../base/vectors';
import { cacheForSamples, findLastAtOrBefore, isInVideo, placeInCrop } from '../cursor/cursor-track';
import { smoothstep } from './auto-zoom-view';

/** Time before a click during which the click attracts the zoomed view. */
const AHEAD_MS = 1200;
/**
 * Time after a click during which its pull fades out.
 */
const BEHIND_MS = 400;

interface Click extends Point {
  time: RecordingTimeMs;
}

/** A time range in which the cursor track has no jumps, as at pauses. */
export interface Span {
  start: RecordingTimeMs;
  /**
   * Both searches leave out a click at exactly this time, while the constructor's window includes
   * it.
   */
  end: RecordingTimeMs;
}

/**
 * Only the first sample of a press counts: released, pressed, pressed, released, pressed gives two
 * clicks.
 */
const getClicks = cacheForSamples((positions): readonly Click[] => {
  return positions
    .filter((sample, index) => sample.pressed && !positions[index - 1]?.pressed && isInVideo(sample, null))
    .map(({ x, y, timestamp }) => ({ x, y, time: timestamp }));
});

interface ClickPull {
  click: Click | null;
  /** Strength from 0 to 1 with which the click attracts the zoomed view. */
  strength: number;
}

const NO_PULL: ClickPull = { click: null, strength: 0 };

/** Finds the clicks near a time, for a zoomed view that follows the cursor. */
export class ClickSchedule {
  private readonly clicks: readonly Click[];
  /**
   * Times of `clicks`, at the same indexes.
   */
  private readonly times: Float64Array;
  /**
   * Result of the last lookup, handed to the next one.
   */
  private index = 0;

  constructor(clickData: CursorData, window: Span, crop: CropRegion | null) {
    // The crop test needs the original coordinates, so it runs before the clicks are placed in the
    // crop.
    this.clicks = getClicks(clickData)
      .filter((click) => click.time >= window.start && click.time <= window.end && isInVideo(click, crop))
      .map((click) => (crop ? { ...click, ...placeInCrop(click, crop) } : click));
    this.times = Float64Array.from(this.clicks, ({ time }) => time);
  }

  /**
   * Returns the index of the last click at or before the time, or -1. With clicks at 500 and 900,
   * time 700 gives 0 and time 300 gives -1. An empty list also gives -1, because comparing with
   * undefined is false.
   */
  private indexAt(time: RecordingTimeMs): number {
    this.index = Math.max(0, findLastAtOrBefore(this.times, time, this.index));
    return this.times[this.index]! <= time ? this.index : -1;
  }

  /** Returns the milliseconds since the last click in a time range, or infinity. */
  elapsedSinceClick(time: RecordingTimeMs, span: Span): number {
    const last = this.clicks[this.indexAt(time)];
    return last && last.time >= span.start ? time - last.time : Number.POSITIVE_INFINITY;
  }

  /**
   * Returns the first accepted click strictly after the time.
   */
  findUpcoming(
    time: RecordingTimeMs,
    withinMs: number,
    span: Span,
    accepts: (click: Click) => boolean,
  ): Click | undefined {
    for (let index = this.indexAt(time) + 1; index < this.clicks.length; index++) {
      const click = this.clicks[index]!;
      if (click.time > time + withinMs || click.time >= span.end) return undefined;
      if (click.time >= span.start && accepts(click)) return click;
    }
    return undefined;
  }

  /** Returns the click that attracts the zoomed view most. */
  findStrongestPull(
    time: RecordingTimeMs,
    span: Span,
    {
      cursor,
      heading,
      isInView,
      getCameraDistance,
    }: {
      cursor: Point;
      heading: Point;
      isInView: (point: Point) => boolean;
      getCameraDistance: (click: Click) => number;
    },
  ): ClickPull {
    let strongest = NO_PULL;
    let first = this.indexAt(time);
    // Steps back over clicks of the last 400 ms. At time 1900 with clicks at 1000, 1500 and 1800,
    // the loop below starts with 1500.
    while (first >= 0 && this.clicks[first]!.time >= time - BEHIND_MS) first--;
    for (let index = first + 1; index < this.clicks.length; index++) {
      const click = this.clicks[index]!;
      const until = click.time - time;
      if (until > AHEAD_MS || click.time >= span.end) break;
      // An upcoming click that is already visible needs no movement.
      if (click.time < span.start || (until > 0 && isInView(click))) continue;

      const way = difference(click, cursor);
      // Close to the click or with hardly any movement, the direction says too little to count.
      const aimed = lengthOf(way) < 0.045 || lengthOf(heading) < 0.014 ? 0 : smoothstep(alignment(way, heading) / 0.34);
      // The farther the view has to move, the earlier it may start: a distance of 0.3 gives 380 +
      // 390 = 770 ms before the click.
      const isReachable = until <= Math.max(420, 380 + 1300 * getCameraDistance(click));
      const gate = until <= 0 ? 1 : Math.max(aimed, isReachable ? 1 : 0);
      const nearness = until <= 900 ? 1 : 1 - smoothstep(until / AHEAD_MS);
      const fade = until <= 0 ? 1 - smoothstep(-until / BEHIND_MS) : 1;
      const strength = Math.max(nearness, aimed) * fade * gate;
      // On a tie, an upcoming click replaces one that has already happened, but the earlier of two
      // upcoming clicks stays.
      const wins =
        strength > strongest.strength ||
        (strength === strongest.strength && until > 0 && strongest.click !== null && strongest.click.time <= time);
      if (gate > 0 && wins) strongest = { click, strength };
    }
    return strongest;
  }
}
