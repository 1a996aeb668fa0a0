import type { SourceTime } from '#contracts/base/time-axes';
import type { MediaPair } from '../playback/media-pair';

/**
 * The last good picture of a video. It stays while the element seeks, loads another file or has run past a cut, and it
 * is converted for drawing once, however often it is drawn.
 */
export class HeldPicture {
  readonly canvas = new OffscreenCanvas(1, 1);
  readonly #context = this.canvas.getContext('2d', { alpha: false })!;
  /** Null until there is a picture. */
  url: string | null = null;
  #timestamp = Number.NaN;
  /** Grows with every new picture. */
  revision = 0;

  take(frame: VideoFrame, url: string | null): void {
    const { timestamp, displayWidth, displayHeight } = frame;
    if (timestamp === this.#timestamp && url === this.url) return;
    if (this.canvas.width !== displayWidth) this.canvas.width = displayWidth;
    if (this.canvas.height !== displayHeight) this.canvas.height = displayHeight;
    this.#context.drawImage(frame, 0, 0);
    this.url = url;
    this.#timestamp = timestamp;
    this.revision++;
  }

  forget(): void {
    this.url = null;
  }
}

/** The frame that the media shows, for the caller to close. */
export function openFrame(media: MediaPair<HTMLVideoElement>): VideoFrame | null {
  try {
    return media.hasPicture ? new VideoFrame(media.element) : null;
  } catch {
    // An element can say that it has data a moment before it has a frame.
    return null;
  }
}

/** Time stamps are rounded to microseconds. */
export const startsAtOrAfter = (frame: VideoFrame, time: SourceTime): boolean => frame.timestamp + 1 >= time * 1e6;
