import type { RecordingTimeMs } from '#contracts/time-axes';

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

  pause(): void {
    this.#pausedAt ??= Date.now();
  }

  resume(): void {
    if (this.#pausedAt === null) return;
    this.#totalPausedMs += Date.now() - this.#pausedAt;
    this.#pausedAt = null;
  }
}
