import type { RecordingTimeMs } from '#contracts/base/time-axes';

/** Measures the time of a recording without its pauses. */
export class RecordingClock {
  /** Start of the recording in wall-clock milliseconds. */
  startedAt: number;
  #pausedAt: number | null = null;
  #totalPausedMs = 0;

  constructor(startedAt = Date.now()) {
    this.startedAt = startedAt;
  }

  get isPaused(): boolean {
    return this.#pausedAt !== null;
  }

  now(): RecordingTimeMs {
    return (this.#pausedAt ?? Date.now()) - this.startedAt - this.#totalPausedMs;
  }

  pause(wallClock = Date.now()): void {
    this.#pausedAt ??= wallClock;
  }

  resume(wallClock = Date.now()): void {
    if (this.#pausedAt === null) return;
    this.#totalPausedMs += wallClock - this.#pausedAt;
    this.#pausedAt = null;
  }
}
