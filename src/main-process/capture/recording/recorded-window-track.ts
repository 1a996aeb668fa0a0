import type { Rectangle } from '#contracts/base/geometry';
import type { RecordingTimeMs } from '#contracts/base/time-axes';

/** Largest difference per side, in points, between two frames of a window that isn't moving. */
const ANNOTATION_BOUNDS_JITTER_PX = 1.25;
const SAME_MOMENT_MS = 0.001;

const sides = ['x', 'y', 'width', 'height'] as const;

interface BoundsSample {
  timestamp: RecordingTimeMs;
  bounds: Rectangle;
}

const mapSides = (map: (side: (typeof sides)[number]) => number): Rectangle => ({
  x: map('x'),
  y: map('y'),
  width: map('width'),
  height: map('height'),
});

function interpolate(previous: BoundsSample, next: BoundsSample, time: RecordingTimeMs): Rectangle {
  const spanMs = next.timestamp - previous.timestamp;
  if (spanMs <= SAME_MOMENT_MS) return next.bounds;
  const progress = Math.min(1, Math.max(0, (time - previous.timestamp) / spanMs));
  return mapSides((side) => previous.bounds[side] + (next.bounds[side] - previous.bounds[side]) * progress);
}

/** Positions of the recorded window during the recording, in global points. */
export class RecordedWindowTrack {
  /**
   * The window's present frame, or null while the window isn't on screen. The object stays identical while the window
   * rests.
   */
  latest: Rectangle | null = null;
  readonly #samples: BoundsSample[] = [];

  /** The window's frame at the start of the recording. */
  get first(): Rectangle | null {
    return this.#samples[0]?.bounds ?? null;
  }

  record(reading: Rectangle | null, timestamp: RecordingTimeMs): void {
    if (reading === null) {
      this.latest = null;
      return;
    }
    const bounds = mapSides((side) => Math.round(reading[side]));
    const last = this.#samples.at(-1)?.bounds;
    if (last && sides.every((side) => Math.abs(bounds[side] - last[side]) <= ANNOTATION_BOUNDS_JITTER_PX)) {
      this.latest = last;
      return;
    }
    this.latest = bounds;
    this.#samples.push({ timestamp, bounds });
  }

  at(time: RecordingTimeMs): Rectangle | null {
    const next = this.#samples.findIndex(({ timestamp }) => timestamp >= time);
    if (next > 0) return interpolate(this.#samples[next - 1]!, this.#samples[next]!, time);
    return (next === 0 ? this.#samples[0] : this.#samples.at(-1))?.bounds ?? null;
  }
}
