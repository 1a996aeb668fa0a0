import { type PowerSaveBlocker, powerSaveBlocker } from 'electron';

/** Keeps the display or only the system awake during long work. If the system refuses, the work continues without it. */
export class SleepBlocker {
  #id: number | null = null;
  readonly #type: Parameters<PowerSaveBlocker['start']>[0];

  constructor(type: Parameters<PowerSaveBlocker['start']>[0]) {
    this.#type = type;
  }

  block(): void {
    if (this.#id !== null) return;
    try {
      this.#id = powerSaveBlocker.start(this.#type);
    } catch (error) {
      console.warn(`[power] "${this.#type}" has failed, so the system may go to sleep during this work:`, error);
    }
  }

  allow(): void {
    if (this.#id === null) return;
    try {
      if (powerSaveBlocker.isStarted(this.#id)) powerSaveBlocker.stop(this.#id);
    } catch (error) {
      console.warn(`[power] "${this.#type}" could not be ended, so the system may stay awake:`, error);
    }
    this.#id = null;
  }
}
