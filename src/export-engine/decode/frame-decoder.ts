import { messageOf } from '#contracts/base/message-of';
import { endsWithin, Wakeup, yieldToMacroTask } from '../waiting';
import type { DecoderStatistics } from './decoder-statistics';
import type { PacketReader } from './packet-reader';
import type { SampleTable } from './sample-table';

/**
 * Maximum number of samples waiting at the decoder. Each becomes a decoded picture in memory, and is wasted if a cut
 * follows.
 */
const MAX_DECODE_QUEUE = 6;
const MAX_QUEUE_WAIT_MS = 15_000;
const FLUSH_TIMEOUT_MS = 5000;
/** Maximum number of samples to decode up to a wanted frame. Beyond it, starting at a later key frame is faster. */
const MAX_SAMPLES_TO_DECODE_THROUGH = 30;
const KEPT_BEHIND_US = 300_000;
const MAX_RECOVERIES = 8;

const NOT_A_KEY_FRAME = "An EncodedVideoChunk was marked as type `key` but wasn't a key frame";
const KEY_FRAME_REQUIRED = 'A key frame is required after configure() or flush()';

/** Whether a video can't be decoded at all, so that another try would fail, too. */
export const isDecoderPoisonError = (failure: unknown): boolean =>
  failure instanceof Error &&
  ['non-recoverable keyframe metadata mismatch', 'decode recovery budget exceeded', NOT_A_KEY_FRAME].some((text) =>
    failure.message.includes(text),
  );

/** Decodes up to a wanted frame, and closes frames that are no longer needed. */
export class FrameDecoder {
  private decoder: VideoDecoder;
  /** Decoded frames in the order of their timestamps. */
  private frames: VideoFrame[] = [];
  private wantedUs = 0;
  /** True if the decoder will deliver no further frames. */
  private isFlushed = false;
  private isClosed = false;
  /** True if the decoder has delivered a frame. */
  private hasOutput = false;
  private readonly activity = new Wakeup();

  constructor(
    private readonly config: VideoDecoderConfig,
    private readonly table: SampleTable,
    private readonly packets: PacketReader,
    private readonly counters: DecoderStatistics['counters'],
  ) {
    this.decoder = this.createDecoder();
  }

  /**
   * Returns the frame with this timestamp, or the nearest one. The caller must not use the frame after the next call.
   */
  async decode(wantedUs: number): Promise<VideoFrame> {
    this.wantedUs = wantedUs;
    const keyIndex = this.table.findKeyframeIndex(wantedUs);
    const isBehind = wantedUs < (this.frames[0]?.timestamp ?? Number.NEGATIVE_INFINITY);
    if (isBehind || keyIndex > this.packets.index + MAX_SAMPLES_TO_DECODE_THROUGH) this.restartAt(keyIndex);
    this.releaseOldFrames();

    for (let recoveries = 0; !this.hasReachedWantedFrame && !this.isFlushed; ) {
      if (this.isClosed) throw new Error('[VideoDecoderSource] decoder source is closed');
      if (this.packets.hasEnded) await this.flush();
      else if (await this.feedNextSample()) await this.waitForRoomInQueue();
      else {
        this.recover(keyIndex, ++recoveries);
        await yieldToMacroTask();
      }
    }
    return this.findClosestFrame();
  }

  close(): void {
    this.isClosed = true;
    this.releaseFrames();
    this.closeDecoder();
    this.activity.notify();
  }

  private get hasReachedWantedFrame(): boolean {
    return (this.frames.at(-1)?.timestamp ?? Number.NEGATIVE_INFINITY) >= this.wantedUs;
  }

  private createDecoder(): VideoDecoder {
    const decoder = new VideoDecoder({
      output: (frame) => {
        this.counters.outputFramesReceived++;
        this.hasOutput = true;
        // Drops repeated frames. A new decoder delivers frames again that the failed one has already delivered.
        if (frame.timestamp <= (this.frames.at(-1)?.timestamp ?? Number.NEGATIVE_INFINITY)) {
          frame.close();
          return;
        }
        this.frames.push(frame);
        this.counters.maxFrameBufferSize = Math.max(this.counters.maxFrameBufferSize, this.frames.length);
        // Closes old frames while decoding, too, since hundreds of frames can lie between a key frame and the wanted
        // frame.
        this.releaseOldFrames();
        this.activity.notify();
      },
      error: (error) => {
        console.error('[VideoDecoderSource] decode error:', error);
        this.activity.notify();
      },
    });
    decoder.addEventListener('dequeue', this.activity.notify);
    decoder.configure(this.config);
    return decoder;
  }

  private restartAt(keyIndex: number): void {
    this.releaseFrames();
    this.replaceDecoder(keyIndex);
  }

  private replaceDecoder(keyIndex: number): void {
    this.counters.resetCount++;
    this.closeDecoder();
    this.decoder = this.createDecoder();
    this.hasOutput = false;
    this.isFlushed = false;
    this.packets.moveTo(keyIndex);
  }

  /**
   * Restarts at the same key frame after a first failure. After a second one the data is damaged, so decoding continues
   * at the next key frame; until there, earlier frames are shown.
   */
  private recover(keyIndex: number, attempt: number): void {
    const nextIndex = attempt === 1 ? keyIndex : this.table.findKeyframeAfter(keyIndex, attempt - 1);
    if (attempt > MAX_RECOVERIES || (nextIndex === undefined && !this.hasOutput)) {
      throw new Error('[VideoDecoderSource] decode recovery budget exceeded while decoding source frame.');
    }
    if (nextIndex === undefined) this.isFlushed = true;
    else this.replaceDecoder(nextIndex);
  }

  /** Passes the next sample to the decoder. Returns false if the decoder has failed and must be restarted. */
  private async feedNextSample(): Promise<boolean> {
    const sample = this.table.samples[this.packets.index]!;
    const { data } = await this.packets.next();
    if (sample.isEmpty) return true;
    const type = sample.isSync ? 'key' : 'delta';
    try {
      this.decoder.decode(
        new EncodedVideoChunk({ type, data, timestamp: sample.timestampUs, duration: Math.max(0, sample.durationUs) }),
      );
    } catch (error) {
      if (this.isClosed) throw new Error('[VideoDecoderSource] decoder source was closed during decode');
      if ([NOT_A_KEY_FRAME, KEY_FRAME_REQUIRED].some((text) => messageOf(error).includes(text))) {
        throw new Error(
          '[VideoDecoderSource] non-recoverable keyframe metadata mismatch in source stream; decoder fallback required.',
        );
      }
      console.warn('[VideoDecoderSource] decoder closed during decode; recreating and retrying from keyframe.', error);
      return false;
    }
    this.counters.samplesFed++;
    this.counters.maxDecodeQueueSize = Math.max(this.counters.maxDecodeQueueSize, this.decoder.decodeQueueSize);
    return true;
  }

  /**
   * Waits until the decoder accepts another sample. Also continues if no frame arrives for a while, because an H.264
   * decoder delivers its first frame only after several samples.
   */
  private async waitForRoomInQueue(): Promise<void> {
    const { counters } = this;
    while (this.decoder.decodeQueueSize >= MAX_DECODE_QUEUE && !this.hasReachedWantedFrame) {
      const hasNoFrame = this.frames.length === 0;
      const startedAtMs = performance.now();
      const hasMoved = await this.activity.wait(MAX_QUEUE_WAIT_MS);
      const waitedMs = performance.now() - startedAtMs;
      counters.decodeBackpressureWaitIterations++;
      counters.decodeBackpressureWaitMs += waitedMs;
      if (hasNoFrame) {
        counters.waitForFrameCount++;
        counters.waitForFrameMs += waitedMs;
      }
      if (!hasMoved) {
        counters.decodeBackpressureCapHitCount++;
        return;
      }
    }
  }

  /**
   * Decodes the remaining frames at the end of a video. Errors are ignored, since a recording that was cut off may end
   * with a damaged sample.
   */
  private async flush(): Promise<void> {
    const startedAtMs = performance.now();
    this.counters.decoderFlushCount++;
    const flushed = this.decoder.flush().catch(() => {});
    // Stops waiting only if no frame arrives within the time limit, because a decoder may need longer in total on a
    // busy machine.
    for (let received = -1; !(await endsWithin(flushed, FLUSH_TIMEOUT_MS)); ) {
      if (received === this.counters.outputFramesReceived) {
        this.counters.decoderFlushTimeoutCount++;
        break;
      }
      received = this.counters.outputFramesReceived;
    }
    this.isFlushed = true;
    this.counters.decoderFlushMs += performance.now() - startedAtMs;
  }

  private findClosestFrame(): VideoFrame {
    if (this.frames.length === 0) throw new Error('[VideoDecoderSource] frame buffer is empty');
    const startedAtMs = performance.now();
    const distance = (frame: VideoFrame) => Math.abs(frame.timestamp - this.wantedUs);
    const closest = this.frames.reduce((best, frame) => (distance(frame) < distance(best) ? frame : best));
    this.counters.findClosestMs += performance.now() - startedAtMs;
    return closest;
  }

  /** Closes frames before the wanted time, except the last of them, which is shown if later frames are missing. */
  private releaseOldFrames(): void {
    while (this.frames.length > 1 && this.frames[1]!.timestamp < this.wantedUs - KEPT_BEHIND_US) {
      this.frames.shift()!.close();
      this.counters.pruneClosedFrames++;
    }
  }

  private releaseFrames(): void {
    for (const frame of this.frames.splice(0)) frame.close();
  }

  private closeDecoder(): void {
    if (this.decoder.state !== 'closed') this.decoder.close();
  }
}
