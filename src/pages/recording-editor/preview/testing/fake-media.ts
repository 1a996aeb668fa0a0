import type { PreviewMedia } from '../playback/media-element';

/** Media element for tests. Nothing happens until `advance` lets time pass. */
export class FakeMedia extends EventTarget implements PreviewMedia {
  duration = 60;
  error: MediaError | null = null;
  networkState = 0;
  paused = true;
  playbackRate = 1;
  volume = 1;
  /** Duration of a seek or of opening a file. */
  seekMs = 30;
  /** All times to which the element was sent. */
  readonly seeks: number[] = [];
  #src = '';
  #time = 0;
  #busyMs = 0;

  get src(): string {
    return this.#src;
  }

  set src(url: string) {
    this.#src = url;
    this.#time = 0;
    this.#busyMs = this.seekMs;
    this.paused = true;
    this.error = null;
  }

  get currentSrc(): string {
    return this.#src;
  }

  get currentTime(): number {
    return this.#time;
  }

  set currentTime(time: number) {
    this.#time = Math.min(time, this.duration);
    this.#busyMs = this.seekMs;
    this.seeks.push(time);
  }

  get seeking(): boolean {
    return this.#busyMs > 0;
  }

  get readyState(): number {
    return this.#src === '' ? 0 : this.seeking ? 1 : 4;
  }

  get ended(): boolean {
    return !this.seeking && this.#time >= this.duration;
  }

  async play(): Promise<void> {
    if (this.ended) this.currentTime = 0;
    this.paused = false;
  }

  pause(): void {
    this.paused = true;
  }

  load(): void {}

  removeAttribute(): void {
    this.src = '';
  }

  fail(message: string): void {
    this.error = { code: 4, message } as MediaError;
    this.dispatchEvent(new Event('error'));
  }

  /** Moves the clock without a seek, like a decoder that falls behind. */
  slip(seconds: number): void {
    this.#time += seconds;
  }

  advance(ms: number): void {
    if (this.seeking) {
      this.#busyMs -= ms;
      if (!this.seeking) this.dispatchEvent(new Event('seeked'));
    } else if (!this.paused) {
      this.#time = Math.min(this.duration, this.#time + (ms / 1000) * this.playbackRate);
      if (this.ended) this.paused = true;
    }
  }
}
