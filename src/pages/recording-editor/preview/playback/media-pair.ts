import type { SourceTime } from '#contracts/base/time-axes';
import { clamp } from '#render-model/base/numbers';
import {
  HAVE_CURRENT_DATA,
  HAVE_FUTURE_DATA,
  logPreviewMediaError,
  type PreviewMedia,
  playMediaSafely,
} from './media-element';

/** A media element this close to a time can continue from there without a seek. */
export const NEAR_SECONDS = 0.08;
/**
 * Up to this time, a new file needs no seek, because it opens at its first frame. A seek would decode that frame a
 * second time.
 */
const FIRST_FRAME_SECONDS = 0.001;
/** Playback rates that a media element accepts. */
const [LOWEST_RATE, HIGHEST_RATE] = [1 / 16, 16];

export interface MediaTarget {
  url: string;
  time: SourceTime;
}

interface Slot<Media> {
  readonly element: Media;
  url: string | null;
  /** Time of the element's last seek. Null while the element plays. */
  soughtTime: SourceTime | null;
}

/**
 * Two media elements that take turns. One is seen or heard, while the other waits behind the next cut, so that the cut
 * needs no seek.
 */
export class MediaPair<Media extends PreviewMedia = PreviewMedia> {
  #active: Slot<Media>;
  #standby: Slot<Media>;
  /** Called when the active element begins a seek, with the distance in seconds. */
  onSeek: ((distance: number) => void) | null = null;
  /** Called when either element can't read its file. */
  onError: ((url: string) => void) | null = null;

  constructor(
    readonly elements: readonly [Media, Media],
    private readonly label: string,
  ) {
    this.#active = { element: elements[0], url: null, soughtTime: null };
    this.#standby = { element: elements[1], url: null, soughtTime: null };
    for (const element of elements) {
      element.addEventListener('error', () => {
        logPreviewMediaError(label, element);
        const { url } = element === this.element ? this.#active : this.#standby;
        if (url !== null) this.onError?.(url);
      });
    }
  }

  get element(): Media {
    return this.#active.element;
  }

  get url(): string | null {
    return this.#active.url;
  }

  get hasPicture(): boolean {
    return this.url !== null && !this.element.seeking && this.element.readyState >= HAVE_CURRENT_DATA;
  }

  /**
   * Whether the active media element is ready. Also true if waiting wouldn't help: without a file, at its end, or after
   * an error.
   */
  get isReady(): boolean {
    const { seeking, readyState, ended, error } = this.element;
    return this.url === null || error !== null || (!seeking && (ended || readyState >= HAVE_FUTURE_DATA));
  }

  /** Whether one of the media elements is paused at a time and has loaded the picture there. */
  hasArrivedAt({ url, time }: MediaTarget): boolean {
    return [this.#active, this.#standby].some(
      ({ element, ...slot }) =>
        slot.url === url && slot.soughtTime === time && !element.seeking && element.readyState >= HAVE_CURRENT_DATA,
    );
  }

  /** Pauses the active media element at a time. Starts no new seek while one is running; call it again afterwards. */
  park(target: MediaTarget): void {
    if (this.url === target.url && this.element.seeking) this.pause();
    else this.cue(target);
  }

  /**
   * Pauses at a time without waiting for a running seek. Switches to the second media element if that is already there.
   */
  cue(target: MediaTarget): void {
    this.pause();
    if (this.#active.url === target.url && this.#active.soughtTime === target.time) return;
    this.#swapIfNearer(target);
    this.#send(this.#active, target);
  }

  /**
   * Continues to play from another time. Switches to the second media element if that is close enough, which needs no
   * seek.
   */
  jump(target: MediaTarget): void {
    this.pause();
    const { url, soughtTime } = this.#standby;
    const isNear = url === target.url && soughtTime !== null && Math.abs(soughtTime - target.time) <= NEAR_SECONDS;
    this.cue(isNear ? { url, time: soughtTime } : target);
  }

  /** Sends the second media element ahead to a time, where it waits for the next cut. */
  prepare(target: MediaTarget): void {
    this.#send(this.#standby, target);
  }

  play(rate: number): void {
    const { element } = this;
    const allowedRate = clamp(rate, LOWEST_RATE, HIGHEST_RATE);
    if (element.playbackRate !== allowedRate) element.playbackRate = allowedRate;
    this.#active.soughtTime = null;
    // Doesn't play an element at its end, which would start again from the beginning.
    if (element.paused && !element.ended && !element.error) playMediaSafely(element, this.label);
  }

  pause(): void {
    if (!this.element.paused) this.element.pause();
  }

  /** Resets media elements whose files failed to load, so that the files are tried again. */
  forgetFailures(): void {
    for (const slot of [this.#active, this.#standby]) if (slot.element.error) this.#empty(slot);
  }

  /** Closes the files and their decoders. */
  release(): void {
    for (const slot of [this.#active, this.#standby]) this.#empty(slot);
  }

  #empty(slot: Slot<Media>): void {
    if (slot.url === null) return;
    slot.url = slot.soughtTime = null;
    slot.element.pause();
    slot.element.removeAttribute('src');
    slot.element.load();
  }

  #swapIfNearer({ url, time }: MediaTarget): void {
    const { element, soughtTime } = this.#standby;
    if (this.#standby.url !== url || element.error) return;
    const isStandbyReady = soughtTime === time && !element.seeking && element.readyState >= HAVE_CURRENT_DATA;
    if (isStandbyReady || this.#active.url !== url) [this.#active, this.#standby] = [this.#standby, this.#active];
  }

  #send(slot: Slot<Media>, { url, time }: MediaTarget): void {
    const { element } = slot;
    const isOpen = slot.url === url;
    if (isOpen && slot.soughtTime === time) return;
    // Doesn't set the URL again if the element had opened its file before this pair of elements was created.
    if (!isOpen && element.src !== url) element.src = url;
    if (isOpen && slot === this.#active) this.onSeek?.(Math.abs(time - element.currentTime));
    slot.url = url;
    slot.soughtTime = time;
    // Before the metadata has loaded, this sets the time at which the element begins.
    if (isOpen || time > FIRST_FRAME_SECONDS) element.currentTime = time;
  }
}
