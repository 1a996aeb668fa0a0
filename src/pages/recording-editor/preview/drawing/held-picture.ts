import type { Size } from '#contracts/base/geometry';
import type { SourceTime } from '#contracts/base/time-axes';
import type { MediaPair } from '../playback/media-pair';
import { type ConvertedFrame, closePictures, convertFrame } from './convert-frame';
import type { PictureFit } from './picture-fit';

interface FittedFrame extends ConvertedFrame {
  fit: PictureFit | null;
}

/**
 * The last good picture of a video. It stays while the element seeks, loads another file or has run past a cut, and is
 * converted only once, however often it is drawn.
 */
export class HeldPicture {
  readonly #canvas = new OffscreenCanvas(1, 1);
  readonly #context = this.#canvas.getContext('2d', { alpha: false })!;
  /** Bitmaps from the worker. Null if the picture is on the canvas. */
  #converted: FittedFrame | null = null;
  /** URL of the video. Null until there is a picture. */
  url: string | null = null;
  /** Time of the picture in its file, in microseconds. */
  timestamp = Number.NaN;
  /** Increases with every new picture. */
  revision = 0;
  /** Conversion that is running in the worker. A newer picture makes its result outdated. */
  #conversion: Promise<ConvertedFrame | null> | null = null;
  #canConvert = true;

  /** @param onConverted called when a conversion in the worker has ended, even if it failed. */
  constructor(private readonly onConverted: () => void) {}

  get isConverting(): boolean {
    return this.#conversion !== null;
  }

  get source(): ImageBitmap | OffscreenCanvas {
    return this.#converted?.full ?? this.#canvas;
  }

  /** Returns the visible part of the picture for this place on the canvas, if the worker has scaled it. */
  getScaled(fit: PictureFit): ImageBitmap | null {
    const converted = this.#converted;
    return converted?.scaled && JSON.stringify(converted.fit) === JSON.stringify(fit) ? converted.scaled : null;
  }

  /** Converts the frame at once, which a playing video needs. */
  convertNow(frame: VideoFrame, url: string | null): void {
    if (this.#isHeld(frame, url)) return;
    const { displayWidth: width, displayHeight: height } = frame;
    if (this.#canvas.width !== width) this.#canvas.width = width;
    if (this.#canvas.height !== height) this.#canvas.height = height;
    // Covers the previous picture, which would show through a transparent frame.
    if (frame.format?.endsWith('A')) this.#context.fillRect(0, 0, width, height);
    this.#context.drawImage(frame, 0, 0);
    this.#replace(null, frame.timestamp, url);
  }

  /**
   * Converts the frame in a worker, so that scrubbing doesn't hold up the next movement of the pointer. Does nothing
   * during another conversion; call it again afterwards.
   * @param findFit returns how a picture of this size will be drawn, so that the worker scales it, too.
   */
  async convertInWorker(
    frame: VideoFrame,
    url: string | null,
    findFit?: (picture: Size) => PictureFit | null,
  ): Promise<void> {
    if (this.isConverting || this.#isHeld(frame, url)) return;
    if (!this.#canConvert || this.url === null) return this.convertNow(frame, url);
    const { timestamp, displayWidth: width, displayHeight: height } = frame;
    const fit = findFit?.({ width, height }) ?? null;
    const conversion = convertFrame(frame.clone(), fit);
    this.#conversion = conversion;
    const pictures = await conversion;
    if (this.#conversion !== conversion) return closePictures(pictures);
    this.#conversion = null;
    if (pictures) this.#replace({ ...pictures, fit }, timestamp, url);
    else this.#canConvert = false;
    this.onConverted();
  }

  clear(): void {
    closePictures(this.#converted);
    this.#converted = null;
    this.url = null;
    this.#conversion = null;
  }

  #isHeld({ timestamp }: VideoFrame, url: string | null): boolean {
    return timestamp === this.timestamp && url === this.url;
  }

  #replace(converted: FittedFrame | null, timestamp: number, url: string | null): void {
    closePictures(this.#converted);
    this.#converted = converted;
    this.url = url;
    this.timestamp = timestamp;
    this.#conversion = null;
    this.revision++;
  }
}

/** Returns the frame that the media element shows. The caller must close it. */
export function openFrame(media: MediaPair<HTMLVideoElement>): VideoFrame | null {
  try {
    return media.hasPicture ? new VideoFrame(media.element) : null;
  } catch {
    // The element can report that data is ready a moment before it has a frame.
    return null;
  }
}

/** Whether a frame starts at or after a time. Timestamps are rounded to microseconds. */
export const startsAtOrAfter = (frame: VideoFrame, time: SourceTime): boolean => frame.timestamp + 1 >= time * 1e6;
