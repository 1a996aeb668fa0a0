import type { CropRegion, Point } from '#contracts/base/geometry';
import type { RecordingTimeMs } from '#contracts/base/time-axes';
import { alignment, difference, distanceBetween, lengthOf, mix } from '../base/vectors';
import { type CursorPath, CursorPathReader } from '../cursor/cursor-track';
import type { Span } from './auto-zoom-clicks';
import { smoothstep } from './auto-zoom-view';

/** Reads positions around a time of the cursor track, limited to the range without jumps. */
class TrackWindow {
  private readonly readers = new Map<number, CursorPathReader>();

  constructor(
    private readonly path: CursorPath,
    private readonly crop: CropRegion | null,
  ) {}

  /**
   * Returns the position at an offset from a time. Each offset has its own reader, since reading in order is faster.
   */
  at(time: RecordingTimeMs, offsetMs: number, { start, end }: Span): Point {
    let reader = this.readers.get(offsetMs);
    if (!reader) {
      reader = new CursorPathReader(this.path, this.crop);
      this.readers.set(offsetMs, reader);
    }
    return offsetMs > 0
      ? reader.read(Math.min(end, time + offsetMs), 'backward')
      : reader.read(Math.max(start, time + offsetMs));
  }
}

/** The cursor's movement around a time. */
export interface CursorIntent {
  /** Direction from which the cursor came. */
  heading: Point;
  /** True if the cursor has stopped. */
  isResting: boolean;
  /** Strength of the cursor's movement from 0 to 1. `burst` is the strength of a fast movement. */
  activity: number;
  burst: number;
  /** Positions of the cursor shortly after the given time, later, and where it comes to rest. */
  near: Point;
  far: Point;
  settle: Point;
  /** Distance that the cursor still moves after half a second. */
  lateTravel: number;
}

export class IntentReader {
  private readonly track: TrackWindow;
  private readonly launchTrack: TrackWindow;

  constructor(path: CursorPath, launchPath: CursorPath, crop: CropRegion | null) {
    this.track = new TrackWindow(path, crop);
    this.launchTrack = new TrackWindow(launchPath, crop);
  }

  read(cursor: Point, time: RecordingTimeMs, span: Span): CursorIntent {
    const at = (offsetMs: number) => this.track.at(time, offsetMs, span);
    const near = at(340);
    const afterwards = at(520);
    const far = at(1250);
    const heading = difference(cursor, at(-400));
    const isSteady = lengthOf(heading) > 0.012;
    const steadiness = isSteady ? smoothstep(alignment(heading, difference(far, cursor)) / 0.82) : 0;
    const travel = Math.max(distanceBetween(cursor, at(-520)), distanceBetween(at(360), cursor));
    return {
      heading,
      isResting: distanceBetween(cursor, at(-160)) < 0.012,
      activity: steadiness * smoothstep((travel - 0.014) / 0.046),
      burst: steadiness * smoothstep((distanceBetween(near, cursor) - 0.16) / 0.22),
      near,
      far,
      settle: mix(afterwards, far, 0.5),
      lateTravel: distanceBetween(far, afterwards),
    };
  }

  /** Returns how certain it is that the cursor is starting a long straight movement, from 0 to 1. */
  readLaunch(time: RecordingTimeMs, span: Span): number {
    const at = (offsetMs: number) => this.launchTrack.at(time, offsetMs, span);
    const lately = at(-120);
    const now = at(0);
    if (distanceBetween(lately, now) < 0.012 || distanceBetween(at(-240), lately) > 0.009) return 0;
    const middle = at(170);
    const end = at(340);
    const firstLeg = difference(middle, now);
    const secondLeg = difference(end, middle);
    if (lengthOf(firstLeg) < 0.025 || lengthOf(secondLeg) < 0.025) return 0;
    const reach = smoothstep((distanceBetween(end, now) - 0.16) / 0.22);
    return reach * smoothstep(alignment(firstLeg, secondLeg) / 0.56);
  }
}
