import { messageOf } from '#contracts/base/message-of';
import { forgetLastFrame } from '#render-model/compose/stage-frame';
import { Mp4VideoEncoder } from '../encode/mp4-video-encoder';
import type { PlannedFrame } from '../plan/frame-at';
import type { ExportContext } from '../run/export-context';
import { SCOPE } from '../run/export-telemetry';
import { yieldToMacroTask } from '../waiting';
import { EncodedCanvas } from './encoded-canvas';
import { addTime, createLoopTiming, type FrameRenderer } from './frame-renderer';
import { PageComposer } from './page-composer';

/** Between these, the page gets to hear of a cancel. */
const FRAMES_PER_YIELD = 24;

async function createMainThreadVideoEncoder({ scene, plan, policy, telemetry, signal }: ExportContext) {
  try {
    return await Mp4VideoEncoder.open({
      ...plan.encodedSize,
      fps: plan.fps,
      compression: scene.exportSettings.compression,
      queueHighWatermark: policy.mainThreadEncodeQueueHighWatermark,
      backpressureMaxWaitMs: policy.mainThreadBackpressureMaxWaitMs,
      logTag: '[video-encoder]',
      messages: {
        saturated: 'WebCodecs encoder queue remained saturated for too long.',
        flushTimedOut: 'WebCodecs encoder flush timed out.',
      },
      signal,
    });
  } catch (cause) {
    console.warn('[video-encoder] Main-thread WebCodecs init failed.', cause);
    telemetry.record('main_thread_webcodecs_init_failed', { scope: SCOPE, errorMessage: messageOf(cause) });
    throw new Error(`The platform H.264 encoder could not be initialized. ${messageOf(cause)}`, { cause });
  }
}

/** The slowest path, and the last to fall back to. Unlike a streaming worker, it draws every scene. */
export class MainThreadRenderer implements FrameRenderer {
  readonly name = 'main-thread-webcodecs';
  readonly timing = createLoopTiming();
  readonly titleCardContext: OffscreenCanvasRenderingContext2D;
  private readonly encoded: EncodedCanvas;

  static async start(context: ExportContext): Promise<MainThreadRenderer> {
    return new MainThreadRenderer(context, new PageComposer(context), await createMainThreadVideoEncoder(context));
  }

  private constructor(
    private readonly context: ExportContext,
    private readonly composer: PageComposer,
    private readonly encoder: Mp4VideoEncoder,
  ) {
    this.titleCardContext = composer.context;
    this.encoded = new EncodedCanvas(composer.context.canvas, context.plan.canvasCrop);
  }

  async openSources(): Promise<boolean> {
    return false;
  }

  async addVideoFrame(frame: PlannedFrame, frameIndex: number): Promise<void> {
    await addTime(this.timing, 'mainThreadDrawMs', () => this.composer.compose(frame, { motionBlur: 'ghosts' }));
    await this.encode(frameIndex);
  }

  async addTitleCardFrame(frameIndex: number): Promise<void> {
    forgetLastFrame(this.composer.composition);
    await this.encode(frameIndex);
  }

  async drain(): Promise<void> {}

  async finalize(): Promise<ArrayBuffer> {
    const startedAtMs = performance.now();
    const bytes = await this.encoder.finalize();
    const wallMs = performance.now() - startedAtMs;
    this.context.telemetry.record('main_thread_webcodecs_finalize_timing', { scope: SCOPE, wallMs });
    return bytes;
  }

  close(): void {
    this.encoder.close();
  }

  private async encode(frameIndex: number): Promise<void> {
    this.encoded.update();
    await addTime(this.timing, 'mainThreadEncodeMs', () => this.encoder.addFrame(this.encoded.canvas, frameIndex));
    if ((frameIndex + 1) % FRAMES_PER_YIELD > 0) return;
    this.timing.yieldCount++;
    await yieldToMacroTask();
  }
}
