import { powerSaveBlocker } from 'electron';

/** Keeps the display awake during a recording. If the system refuses, the recording continues without it. */
export class DisplaySleepBlocker {
  #id: number | null = null;

  block(): void {
    if (this.#id !== null) return;
    try {
      this.#id = powerSaveBlocker.start('prevent-display-sleep');
    } catch (error) {
      console.warn('[recording] The display may go to sleep while it is recorded:', error);
    }
  }

  allow(): void {
    if (this.#id === null) return;
    try {
      if (powerSaveBlocker.isStarted(this.#id)) powerSaveBlocker.stop(this.#id);
    } catch (error) {
      console.warn('[recording] The display may stay awake:', error);
    }
    this.#id = null;
  }
}
