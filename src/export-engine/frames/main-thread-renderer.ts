/*
 * Draws a frame onto one shared canvas, passes that canvas to a WebCodecs encoder and waits for it
 * before the next frame can start. The encoder is opened first, by `start`, and the picture comes
 * from a scene renderer that seeks video elements. Since this work occupies the page's thread, the
 * loop yields at intervals. Draw and encode times are added up in `timing`, which the frame loop
 * reports.
 */
import { messageOf } from '#contracts/base/message-of';
import { Mp4VideoEncoder } from '../encode/mp4-video-encoder';
import type { OutputFrame } from '../plan/walk-output';
import type { ExportContext } from '../run/export-context';
import { SCOPE } from '../run/export-telemetry';
import { yieldToMacroTask } from '../waiting';
import { addTime, createLoopTiming, type FrameRenderer } from './frame-renderer';
import { createPageRenderer } from './page-renderer';
import type { SceneRenderer } from './scene-renderer';

/** Number of frames after which the page can handle events, such as a cancel. */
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
    // The platform's message is repeated in the new error for callers that show only the text, and
    // `cause` keeps the original error.
    throw new Error(`The platform H.264 encoder could not be initialized. ${messageOf(cause)}`, { cause });
  }
}

/** Renders on the main thread. It is the slowest renderer and the last fallback, but supports every scene. */
export class MainThreadRenderer implements FrameRenderer {
  readonly name = 'main-thread-webcodecs';
  readonly timing = createLoopTiming();

  static async start(context: ExportContext): Promise<MainThreadRenderer> {
    const encoder = await createMainThreadVideoEncoder(context);
    // `'ghosts'` replaces the scene renderer's default motion blur, `'smear'`.
    return new MainThreadRenderer(context, createPageRenderer(context, 'ghosts'), encoder);
  }

  private constructor(
    private readonly context: ExportContext,
    private readonly scene: SceneRenderer,
    private readonly encoder: Mp4VideoEncoder,
  ) {}

  async openSources(): Promise<boolean> {
    // Pictures come from seeking video elements, so no frame decoder is involved.
    return false;
  }

  async addFrame(_frame: OutputFrame, frameIndex: number): Promise<void> {
    await addTime(this.timing, 'mainThreadDrawMs', () => this.scene.draw(frameIndex));
    // Must follow the finished draw, because both steps use the same canvas. The result of `draw`
    // is ignored: an unchanged picture is encoded again, so that its frame index is not left out.
    await addTime(this.timing, 'mainThreadEncodeMs', () => this.encoder.addFrame(this.scene.canvas, frameIndex));
    // Adding 1 makes the first yield follow 24 finished frames: index 23 gives 24 % 24 = 0 and
    // yields, while index 0 gives 1 and returns.
    if ((frameIndex + 1) % FRAMES_PER_YIELD > 0) return;
    this.timing.yieldCount++;
    await yieldToMacroTask();
  }

  /**
   * There is no queue here to empty, since `addFrame` already awaits the encoder for each frame.
   */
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
}
