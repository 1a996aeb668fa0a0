import type { SourceTime } from '#contracts/base/time-axes';
import type { MediaPair } from '../playback/media-pair';
import { INTO_FRAME_SECONDS } from '../playback/preview-position';
import { type ConvertedFrame, closePictures, convertFrame } from './convert-frame';
import type { PictureFit } from './picture-fit';

interface FittedFrame extends ConvertedFrame {
  fit: PictureFit | null;
}

/**
 * The last good picture of a video. It stays while the element seeks, loads another file or has run past a cut, and it
 * is converted for drawing once, however often it is drawn.
 */
export class HeldPicture {
  readonly #canvas = new OffscreenCanvas(1, 1);
  readonly #context = this.#canvas.getContext('2d', { alpha: false })!;
  /** What the worker has made of the picture. Null when the canvas has it. */
  #converted: FittedFrame | null = null;
  /** Null until there is a picture. */
  url: string | null = null;
  #timestamp = Number.NaN;
  /** Grows with every new picture. */
  revision = 0;
  /** What a worker converts now. A picture that is held meanwhile makes it outdated. */
  #conversion: Promise<ConvertedFrame | null> | null = null;
  #canConvert = true;

  /** @param onConverted called once a picture that was on its way has come, or has failed to. */
  constructor(private readonly onConverted: () => void) {}

  get isConverting(): boolean {
    return this.#conversion !== null;
  }

  get source(): ImageBitmap | OffscreenCanvas {
    return this.#converted?.full ?? this.#canvas;
  }

  /** What shows of the picture with this fit, if the worker has made that. */
  getScaled(fit: PictureFit): ImageBitmap | null {
    const converted = this.#converted;
    return converted?.scaled && JSON.stringify(converted.fit) === JSON.stringify(fit) ? converted.scaled : null;
  }

  /** Converts the frame at once, as a video needs it that plays. */
  take(frame: VideoFrame, url: string | null): void {
    if (this.#holds(frame, url)) return;
    const { displayWidth: width, displayHeight: height } = frame;
    if (this.#canvas.width !== width) this.#canvas.width = width;
    if (this.#canvas.height !== height) this.#canvas.height = height;
    // The picture before it would show through a transparent one.
    if (frame.format?.endsWith('A')) this.#context.fillRect(0, 0, width, height);
    this.#context.drawImage(frame, 0, 0);
    this.#hold(null, frame.timestamp, url);
  }

  /**
   * Lets a worker convert the frame: that takes a while, and whoever scrubs has the pointer's next move waiting. Does
   * nothing while the one before it is converted; ask again when that has come.
   *
   * @param findFit tells how the picture will be drawn, so that the worker scales it too.
   */
  async takeLater(frame: VideoFrame, url: string | null, findFit?: () => PictureFit | null): Promise<void> {
    if (this.isConverting || this.#holds(frame, url)) return;
    if (!this.#canConvert || url !== this.url) return this.take(frame, url);
    const { timestamp } = frame;
    const fit = findFit?.() ?? null;
    const conversion = convertFrame(frame.clone(), fit);
    this.#conversion = conversion;
    const pictures = await conversion;
    if (this.#conversion !== conversion) return closePictures(pictures);
    this.#conversion = null;
    if (pictures) this.#hold({ ...pictures, fit }, timestamp, url);
    else this.#canConvert = false;
    this.onConverted();
  }

  forget(): void {
    closePictures(this.#converted);
    this.#converted = null;
    this.url = null;
    this.#conversion = null;
  }

  #holds({ timestamp }: VideoFrame, url: string | null): boolean {
    return timestamp === this.#timestamp && url === this.url;
  }

  #hold(converted: FittedFrame | null, timestamp: number, url: string | null): void {
    closePictures(this.#converted);
    this.#converted = converted;
    this.url = url;
    this.#timestamp = timestamp;
    this.#conversion = null;
    this.revision++;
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

/** One that shows for longer is of a screen that stood still: its start is not what anybody looks at. */
const LONGEST_FRAME_SECONDS = 0.1;
const ROUNDING_ERROR_SECONDS = 0.000002;

/** When a frame begins that shows at this time; null for another frame, such as the one before a seek. */
export function findFrameStart({ timestamp, duration }: VideoFrame, time: SourceTime): SourceTime | null {
  // Time stamps are rounded to microseconds: half of one later, the frame has begun.
  const start = (timestamp + 0.5) / 1e6;
  const isShown = time >= start - INTO_FRAME_SECONDS && time < start + (duration ?? 0) / 1e6;
  if (!isShown || time - start >= LONGEST_FRAME_SECONDS) return null;
  return Math.abs(time - start) < ROUNDING_ERROR_SECONDS ? time : start;
}

/** Time stamps are rounded to microseconds. */
export const startsAtOrAfter = (frame: VideoFrame, time: SourceTime): boolean => frame.timestamp + 1 >= time * 1e6;
