import { composeFrame } from '#render-model/compose/compose-frame';
import type { FrameMoment, FramePictures } from '#render-model/compose/frame-scene';
import { type Composition, createComposition, forgetLastFrame } from '#render-model/compose/stage-frame';
import { Mp4VideoEncoder } from '../encode/mp4-video-encoder';
import type { FinishedVideo, PostToPage, WorkerSetup } from './worker-protocol';
import { resolveWorkerTuning } from './worker-tuning';

interface WorkerVideoOptions {
  saturatedMessage: string;
  post: PostToPage;
  signal?: AbortSignal;
}

/** One file in the making, in either mode of the worker. */
export class WorkerVideo {
  private readonly startedAtMs = performance.now();
  private readonly spent = { framesProcessed: 0, frameTotalMs: 0, drawMs: 0, motionBlurMs: 0 };
  private readonly composition: Composition;

  static async open(
    context: OffscreenCanvasRenderingContext2D,
    setup: WorkerSetup,
    { saturatedMessage, post, signal }: WorkerVideoOptions,
  ): Promise<WorkerVideo> {
    const tuning = resolveWorkerTuning(setup.performanceTuning);
    const encoder = await Mp4VideoEncoder.open({
      width: context.canvas.width,
      height: context.canvas.height,
      fps: setup.fps,
      compression: setup.compression,
      queueHighWatermark: tuning.encodeQueueHighWatermark,
      backpressureMaxWaitMs: tuning.backpressureMaxWaitMs,
      logTag: '[export-worker]',
      messages: { saturated: saturatedMessage, flushTimedOut: 'Worker encoder flush timed out.' },
      signal,
      onEncoderError: (error) => post({ type: 'error', message: String(error) }),
    });
    return new WorkerVideo(context, setup, encoder);
  }

  private constructor(
    private readonly context: OffscreenCanvasRenderingContext2D,
    setup: WorkerSetup,
    private readonly encoder: Mp4VideoEncoder,
  ) {
    const images = new Map(setup.imageOverlayBitmaps.map(({ src, bitmap }) => [src, bitmap]));
    this.composition = createComposition(context, { ...setup, images, wallpaper: setup.wallpaperBitmap });
  }

  get framesProcessed(): number {
    return this.spent.framesProcessed;
  }

  /** `startedAtMs` is when the work on this frame began: it may have been decoded since. */
  addFrame(frame: FrameMoment & { frameIndex: number }, pictures: FramePictures, startedAtMs: number): Promise<void> {
    this.composition.scene.cursorLoopTargetMs ??= frame.effectTimeMs;
    const drawStartedAtMs = performance.now();
    const { isDrawn, motionBlurMs } = composeFrame(this.composition, frame, pictures, { motionBlur: 'smear' });
    this.spent.drawMs += performance.now() - drawStartedAtMs - motionBlurMs;
    this.spent.motionBlurMs += motionBlurMs;
    return this.encode(frame.frameIndex, isDrawn, startedAtMs);
  }

  /** Takes a frame that the page has drawn, and closes it. */
  addFinishedFrame(frame: FrameMoment & { frameIndex: number }, bitmap: ImageBitmap): Promise<void> {
    const { context, composition } = this;
    const startedAtMs = performance.now();
    composition.scene.cursorLoopTargetMs ??= frame.effectTimeMs;
    try {
      context.drawImage(bitmap, 0, 0, context.canvas.width, context.canvas.height);
    } finally {
      bitmap.close();
    }
    forgetLastFrame(composition);
    this.spent.drawMs += performance.now() - startedAtMs;
    return this.encode(frame.frameIndex, true, startedAtMs);
  }

  async finish(): Promise<FinishedVideo> {
    const bytes = await this.encoder.finalize();
    const workerUptimeMs = performance.now() - this.startedAtMs;
    return { bytes, stats: { ...this.spent, ...this.encoder.statistics, workerUptimeMs } };
  }

  close(): void {
    this.encoder.close();
  }

  private async encode(frameIndex: number, hasChanged: boolean, startedAtMs: number): Promise<void> {
    await this.encoder.addFrame(this.context.canvas, frameIndex, hasChanged);
    this.spent.framesProcessed++;
    this.spent.frameTotalMs += performance.now() - startedAtMs;
  }
}
