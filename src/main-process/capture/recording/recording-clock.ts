import type { RecordingTimeMs } from '#contracts/base/time-axes';

/** The time of a running recording: it stands still while the recording is paused. */
export class RecordingClock {
  /** Wall-clock milliseconds. */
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
