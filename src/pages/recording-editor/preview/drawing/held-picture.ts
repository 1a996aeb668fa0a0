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

  /** Takes the picture that the media shows, unless that lies at or after `end`. */
  take(media: MediaPair<HTMLVideoElement>, end: SourceTime = Infinity): void {
    const frame = media.hasPicture ? openFrame(media.element) : null;
    if (!frame) return;
    const { timestamp, displayWidth, displayHeight } = frame;
    // Time stamps are rounded to microseconds.
    const isCutAway = timestamp + 1 >= end * 1e6;
    if (!isCutAway && (timestamp !== this.#timestamp || media.url !== this.url)) {
      if (this.canvas.width !== displayWidth) this.canvas.width = displayWidth;
      if (this.canvas.height !== displayHeight) this.canvas.height = displayHeight;
      this.#context.drawImage(frame, 0, 0);
      this.url = media.url;
      this.#timestamp = timestamp;
      this.revision++;
    }
    frame.close();
  }

  forget(): void {
    this.url = null;
  }
}

/** An element can say that it has data a moment before it has a frame. */
function openFrame(element: HTMLVideoElement): VideoFrame | null {
  try {
    return new VideoFrame(element);
  } catch {
    return null;
  }
}
