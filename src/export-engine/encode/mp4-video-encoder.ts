import { BufferTarget, EncodedPacket, EncodedVideoPacketSource, Mp4OutputFormat, Output } from 'mediabunny';
import { throwIfAborted } from '../abort';
import { endsWithin, Wakeup } from '../waiting';
import { CanvasFrames } from './canvas-frames';
import { findSupportedEncoderConfig, type VideoFormat } from './encoder-config';
import { createEncodedPacketMuxReorderBuffer } from './packet-reorder-buffer';

const FLUSH_TIMEOUT_MS = 20_000;

interface Mp4VideoEncoderOptions extends VideoFormat {
  /** Maximum number of frames queued at the encoder or the muxer. Above it, the next frame waits. */
  queueHighWatermark: number;
  backpressureMaxWaitMs: number;
  logTag: string;
  messages: { saturated: string; flushTimedOut: string };
  signal?: AbortSignal | undefined;
  /** Called when the encoder fails by itself. The next method call throws the same error. */
  onEncoderError?: (error: Error) => void;
}

/**
 * Longest time between key frames. A player that seeks has to decode from the key frame before, and an encoder may
 * create only one by default. More frequent key frames would be visible: at a low bitrate, the picture is blurred for
 * half a second after each.
 */
const KEY_FRAME_SECONDS = 1.5;

/** Creates an MP4 file in memory with its index at the front. */
export const createMp4Output = () =>
  new Output({ format: new Mp4OutputFormat({ fastStart: 'in-memory' }), target: new BufferTarget() });

/** Encodes canvases as H.264 in an MP4 file. Handles late errors and full queues of the encoder. */
export class Mp4VideoEncoder {
  readonly statistics = {
    encodeMs: 0,
    backpressureWaitMs: 0,
    maxBackpressureWaitMs: 0,
    maxEncodeQueueSize: 0,
    flushMs: 0,
    muxFinalizeMs: 0,
  };
  private readonly output = createMp4Output();
  private readonly track = new EncodedVideoPacketSource('avc');
  private readonly pendingAdditions = new Set<Promise<void>>();
  private readonly activity = new Wakeup();
  private readonly frames: CanvasFrames;
  private readonly packets: ReturnType<typeof createEncodedPacketMuxReorderBuffer>;
  private readonly encoder: VideoEncoder;
  /** Distance between key frames in frames. */
  private readonly keyFrameInterval: number;
  private failure: Error | null = null;
  private hasPicture = false;
  private framesGiven = 0;
  private packetsReceived = 0;

  static async open(options: Mp4VideoEncoderOptions): Promise<Mp4VideoEncoder> {
    const config = await findSupportedEncoderConfig(options);
    if (!config) {
      throw new Error(
        `This computer can't encode H.264 at ${options.width} × ${options.height} pixels. Choose a lower resolution.`,
      );
    }
    const video = new Mp4VideoEncoder(options);
    await video.output.start();
    video.encoder.configure(config);
    return video;
  }

  private constructor(private readonly options: Mp4VideoEncoderOptions) {
    const { width, height, fps, logTag } = options;
    this.frames = new CanvasFrames(width, height, fps);
    this.keyFrameInterval = Math.round(KEY_FRAME_SECONDS * fps);
    this.output.addVideoTrack(this.track, { frameRate: fps });
    this.packets = createEncodedPacketMuxReorderBuffer({
      queuePacketAdd: (packet, metadata) => this.addPacket(packet, metadata),
      getPendingAddError: () => this.failure,
      setPendingAddError: (error) => this.fail(error),
      logTag,
    });
    this.encoder = new VideoEncoder({
      output: (chunk, metadata) => {
        this.packetsReceived++;
        if (!this.failure) this.packets.enqueue(EncodedPacket.fromEncodedChunk(chunk), metadata);
      },
      error: (error) => {
        console.error(`${logTag} WebCodecs encoding error:`, error);
        this.fail(error);
        options.onEncoderError?.(error);
      },
    });
    this.encoder.addEventListener('dequeue', this.activity.notify);
    options.signal?.addEventListener('abort', this.activity.notify);
  }

  /**
   * Encodes the canvas as the next frame. If nothing has changed, the last picture is reused. Frames must be added in
   * order, each awaited.
   */
  async addFrame(canvas: OffscreenCanvas, frameIndex: number, hasChanged = true): Promise<void> {
    const startedAtMs = performance.now();
    if (hasChanged || !this.hasPicture) await this.frames.read(canvas);
    this.hasPicture = true;
    await this.waitForRoomInQueues();
    const frame = this.frames.toVideoFrame(frameIndex);
    try {
      this.encoder.encode(frame, { keyFrame: frameIndex % this.keyFrameInterval === 0 });
      this.framesGiven++;
    } finally {
      frame.close();
    }
    this.statistics.encodeMs += performance.now() - startedAtMs;
  }

  /** Finishes the video and returns the file. */
  async finalize(): Promise<ArrayBuffer> {
    const flushStartedAtMs = performance.now();
    try {
      this.throwIfFailed();
      if (!(await endsWithin(this.encoder.flush(), FLUSH_TIMEOUT_MS))) {
        throw new Error(this.options.messages.flushTimedOut);
      }
      const missingFrames = this.framesGiven - this.packetsReceived;
      if (missingFrames > 0) {
        throw new Error(
          `The encoder left out ${missingFrames} of ${this.framesGiven} frames. Choose a lower resolution or frame rate.`,
        );
      }
    } finally {
      this.close();
    }
    this.packets.flushAll();
    this.statistics.flushMs = performance.now() - flushStartedAtMs;
    await Promise.all(this.pendingAdditions);
    this.throwIfFailed();

    const muxStartedAtMs = performance.now();
    await this.output.finalize();
    this.statistics.muxFinalizeMs = performance.now() - muxStartedAtMs;
    return this.output.target.buffer!;
  }

  /** Closes the encoder and discards a video that isn't finished. */
  close(): void {
    this.options.signal?.removeEventListener('abort', this.activity.notify);
    if (this.encoder.state !== 'closed') this.encoder.close();
  }

  private addPacket(packet: EncodedPacket, metadata: EncodedVideoChunkMetadata | undefined): void {
    const add = async () => this.track.add(packet, metadata);
    const addition: Promise<void> = add()
      .catch((error) => this.fail(error))
      .finally(() => {
        this.pendingAdditions.delete(addition);
        this.activity.notify();
      });
    this.pendingAdditions.add(addition);
  }

  private async waitForRoomInQueues(): Promise<void> {
    const { statistics, options } = this;
    const startedAtMs = performance.now();
    statistics.maxEncodeQueueSize = Math.max(statistics.maxEncodeQueueSize, this.encoder.encodeQueueSize);
    while (Math.max(this.encoder.encodeQueueSize, this.pendingAdditions.size) > options.queueHighWatermark) {
      throwIfAborted(options.signal);
      this.throwIfFailed();
      const remainingMs = options.backpressureMaxWaitMs - (performance.now() - startedAtMs);
      if (remainingMs <= 0) throw new Error(options.messages.saturated);
      await this.activity.wait(remainingMs);
    }
    this.throwIfFailed();
    const waitedMs = performance.now() - startedAtMs;
    statistics.backpressureWaitMs += waitedMs;
    statistics.maxBackpressureWaitMs = Math.max(statistics.maxBackpressureWaitMs, waitedMs);
  }

  private fail(failure: unknown): void {
    this.failure ??= failure instanceof Error ? failure : new Error(String(failure));
    this.activity.notify();
  }

  private throwIfFailed(): void {
    if (this.failure) throw this.failure;
  }
}
