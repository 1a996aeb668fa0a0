import type { Size } from '#contracts/base/geometry';
import { CanvasFrames } from '#export-engine/encode/canvas-frames';
import { getH264CodecString } from '#export-engine/encode/encoder-config';
import type { FrameRange, H264Encoding } from '../render-job';
import { askHelper } from './helper-link';

/** A new encoder starts with blurry pictures. It is given the first frame this often before its output counts. */
const LEAD_IN_FRAMES = 10;
const MOST_QUEUED_FRAMES = 3;
const FRAMES_PER_UPLOAD = 10;

/** Takes frames to the helper, one range after the other. */
export interface RangeWriter {
  /** Takes what the canvas shows now as the picture of the next frames. */
  read(canvas: OffscreenCanvas): Promise<void>;
  addFrame(range: FrameRange, frameIndex: number): Promise<void>;
  finish(range: FrameRange): Promise<void>;
}

/** Sends for each range a stream that begins with a key frame and can be appended to that of the range before. */
export class H264Writer implements RangeWriter {
  private readonly encoder: VideoEncoder;
  private readonly frames: CanvasFrames;
  private packets: Uint8Array<ArrayBuffer>[] = [];
  private encodedCount = 0;
  private readonly leadInEndUs: number;
  private failure: Error | null = null;
  private wake = () => {};

  constructor(
    { width, height }: Size,
    fps: number,
    private readonly encoding: H264Encoding,
  ) {
    this.frames = new CanvasFrames(width, height, fps);
    this.leadInEndUs = ((LEAD_IN_FRAMES - 0.5) * 1_000_000) / fps;
    this.encoder = new VideoEncoder({
      output: (chunk) => this.keep(chunk),
      error: (error) => {
        this.failure = error;
        this.wake();
      },
    });
    this.encoder.ondequeue = () => this.wake();
    const codec = getH264CodecString(width, height, fps);
    this.encoder.configure({
      codec,
      width,
      height,
      framerate: fps,
      bitrate: encoding.bitrate,
      avc: { format: 'annexb' },
    });
  }

  read(canvas: OffscreenCanvas): Promise<void> {
    return this.frames.read(canvas);
  }

  async addFrame(range: FrameRange, frameIndex: number): Promise<void> {
    while (this.encodedCount < LEAD_IN_FRAMES) await this.encode(false);
    await this.encode((frameIndex - range.start) % this.encoding.keyFrameInterval === 0);
    if (this.packets.length >= FRAMES_PER_UPLOAD) await this.send(range);
  }

  async finish(range: FrameRange): Promise<void> {
    if (this.failure) throw this.failure;
    await this.encoder.flush();
    await this.send(range);
  }

  private async encode(keyFrame: boolean): Promise<void> {
    while (!this.failure && this.encoder.encodeQueueSize >= MOST_QUEUED_FRAMES) {
      await new Promise<void>((resolve) => {
        this.wake = resolve;
      });
    }
    if (this.failure) throw this.failure;
    const frame = this.frames.toVideoFrame(this.encodedCount++);
    this.encoder.encode(frame, { keyFrame });
    frame.close();
  }

  private keep(chunk: EncodedVideoChunk): void {
    if (chunk.timestamp < this.leadInEndUs) return;
    const packet = new Uint8Array(chunk.byteLength);
    chunk.copyTo(packet);
    this.packets.push(packet);
  }

  private async send(range: FrameRange): Promise<void> {
    const { packets } = this;
    this.packets = [];
    await askHelper(`frames?range=${range.index}&count=${packets.length}`, new Blob(packets));
  }
}
