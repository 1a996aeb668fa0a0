import type { Rectangle } from '#contracts/base/geometry';
import type { RecordingTimeMs } from '#contracts/base/time-axes';

/** Readings that differ by no more than this on each side are of a window at rest. */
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

/** Where the recorded window was while it was recorded, in global points. */
export class RecordedWindowTrack {
  /** Null while the window isn't on the screen. It stays the same record while the window rests. */
  latest: Rectangle | null = null;
  readonly #samples: BoundsSample[] = [];

  /** The frame that the recording began with. */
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
