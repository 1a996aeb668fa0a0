/*
 * Encodes one output file from a canvas that the caller draws on, and adds up the time this takes.
 * The caller opens the video, draws and adds one frame after the other, then finishes and closes
 * it. The composer isn't used for drawing here; its own timings are only merged into the final
 * statistics.
 */
import { Mp4VideoEncoder } from '../encode/mp4-video-encoder';
import type { TimedComposer } from '../frames/timed-composer';
import type { FinishedVideo, PostToPage, WorkerSetup } from './worker-protocol';
import { resolveWorkerTuning } from './worker-tuning';

interface WorkerVideoOptions {
  composer: TimedComposer;
  saturatedMessage: string;
  post: PostToPage;
  signal?: AbortSignal;
}

/** A video file that the worker is encoding, from a whole project or from frames that the page sends. */
export class WorkerVideo {
  /**
   * Set by the constructor, which runs after the encoder has opened, so the uptime doesn't include
   * opening it.
   */
  private readonly startedAtMs = performance.now();
  private readonly spent = { framesProcessed: 0, frameTotalMs: 0 };

  static async open(canvas: OffscreenCanvas, setup: WorkerSetup, options: WorkerVideoOptions): Promise<WorkerVideo> {
    const { composer, saturatedMessage, post, signal } = options;
    const tuning = resolveWorkerTuning(setup.performanceTuning);
    const encoder = await Mp4VideoEncoder.open({
      width: canvas.width,
      height: canvas.height,
      fps: setup.fps,
      compression: setup.compression,
      queueHighWatermark: tuning.encodeQueueHighWatermark,
      backpressureMaxWaitMs: tuning.backpressureMaxWaitMs,
      logTag: '[export-worker]',
      messages: { saturated: saturatedMessage, flushTimedOut: 'Worker encoder flush timed out.' },
      signal,
      // Reaches the page as a message of its own, apart from any rejection of a call that is being
      // awaited.
      onEncoderError: (error) => post({ type: 'error', message: String(error) }),
    });
    return new WorkerVideo(canvas, composer, encoder);
  }

  private constructor(
    private readonly canvas: OffscreenCanvas,
    private readonly composer: TimedComposer,
    private readonly encoder: Mp4VideoEncoder,
  ) {}

  get framesProcessed(): number {
    return this.spent.framesProcessed;
  }

  /** Encodes the canvas. `startedAtMs` is when the work on this frame started, including decoding. */
  async addFrame(frameIndex: number, hasChanged: boolean, startedAtMs: number): Promise<void> {
    // The canvas must stay unchanged until this resolves. A frame that the encoder rejects isn't
    // counted, and the measured time includes any wait in here.
    await this.encoder.addFrame(this.canvas, frameIndex, hasChanged);
    this.spent.framesProcessed++;
    this.spent.frameTotalMs += performance.now() - startedAtMs;
  }

  async finish(): Promise<FinishedVideo> {
    const bytes = await this.encoder.finalize();
    // Measured after finalizing, so that the uptime includes completing the file.
    const workerUptimeMs = performance.now() - this.startedAtMs;
    return { bytes, stats: { ...this.spent, ...this.composer.spent, ...this.encoder.statistics, workerUptimeMs } };
  }

  close(): void {
    this.encoder.close();
  }
}
