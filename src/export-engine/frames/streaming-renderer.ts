/*
 * Sends frames to an export worker by two routes that meet in `post`. Video frames carry a source
 * picture and the planned moment for the worker to compose, while title card frames are drawn in
 * the page and sent as finished bitmaps. `post` keeps the acknowledgements in `inFlight` and waits
 * for the oldest once the policy's limit is reached. Worker errors are stored and thrown at the
 * next wait, so `drain` has to run before `finalize` for errors of the last frames to surface.
 */
import type { FrameMoment } from '#render-model/compose/frame-scene';
import { getZoomStateAtTime } from '#render-model/zoom/zoom-state';
import { frameAt } from '../plan/frame-at';
import type { OutputFrame } from '../plan/walk-output';
import type { ExportContext } from '../run/export-context';
import { SCOPE } from '../run/export-telemetry';
import { startExportWorker } from '../sessions/start-export-worker';
import { createStreamingWorkerSession, type StreamingWorkerSession } from '../sessions/streaming-worker-session';
import { createWorkerSetup } from '../sessions/worker-setup';
import type { StreamedFrame } from '../worker/worker-protocol';
import { addTime, createLoopTiming, type FrameRenderer } from './frame-renderer';
import { createPageRenderer } from './page-renderer';
import type { SceneRenderer } from './scene-renderer';
import { SourceBitmaps } from './source-bitmaps';

/**
 * Fills the fields that a posted frame needs with neutral values: no zoom, cursor effect,
 * transition, padding or rounding. The page has already drawn the card.
 */
const describeTitleCardMoment = (timeMs: number): FrameMoment => ({
  timeMs,
  effectTimeMs: timeMs,
  zoomState: getZoomStateAtTime([], 0),
  cursorEndEffectTiming: null,
  hidden: false,
  transitionType: null,
  transitionStartTimeMs: null,
  padding: 0,
  borderRadius: 0,
  isAutoZoom: true,
});

/** Streams source pictures to a worker that composes and encodes them. The page itself draws the title cards. */
export class StreamingRenderer implements FrameRenderer {
  readonly name = 'worker-webcodecs';
  readonly timing = createLoopTiming();
  private readonly session: StreamingWorkerSession;
  /** Draws the title cards and the video frames that they fade from and to. */
  private readonly scene: SceneRenderer;
  private readonly sources: SourceBitmaps;
  /** Frames being encoded, the oldest first. These promises never reject; the first error is kept separately. */
  private readonly inFlight: Promise<void>[] = [];
  /**
   * Keeps the first error, because later ones may only follow from it.
   */
  private failure: Error | null = null;

  /** Starts a renderer and its worker. Returns null if no worker could be started. */
  static async start(context: ExportContext): Promise<StreamingRenderer | null> {
    const { width, height } = context.plan.outputSize;
    const setup = await createWorkerSetup(context).catch((error) => {
      console.warn('[video-encoder] Worker initialization failed. Falling back.', error);
    });
    // A failed setup was caught above and left `setup` undefined, so it ends in null just like a
    // worker that didn't start.
    const worker = setup && (await startExportWorker(new OffscreenCanvas(width, height), setup, context.signal));
    return worker ? new StreamingRenderer(context, worker) : null;
  }

  private constructor(
    private readonly context: ExportContext,
    private readonly worker: Worker,
  ) {
    this.session = createStreamingWorkerSession(worker, context.signal);
    this.scene = createPageRenderer(context);
    this.sources = new SourceBitmaps(context, this.timing);
    // On abort, the worker stops at once instead of finishing the frames it has queued.
    context.signal?.addEventListener('abort', this.terminateWorker);
  }

  openSources(): Promise<boolean> {
    return this.sources.open();
  }

  async addFrame(frame: OutputFrame, frameIndex: number): Promise<void> {
    if ('card' in frame) {
      await this.addTitleCardFrame(frameIndex);
      return;
    }
    const moment = frameAt(this.context.plan, frame.segmentIndex, frame.indexInPart);
    // The picture may come without a bitmap if it is the one the worker already has. It is then
    // marked for reuse.
    const picture = await addTime(this.timing, 'workerDecodeMs', () => this.sources.getBitmap(moment));
    await this.post({ ...moment, ...picture, frameIndex });
  }

  async drain(): Promise<void> {
    while (this.inFlight.length > 0) await this.waitForOldestFrame();
  }

  async finalize(): Promise<ArrayBuffer> {
    const { telemetry } = this.context;
    const startedAtMs = performance.now();
    const { bytes, stats: workerStats } = await this.session.finalize();
    telemetry.record('worker_finalize_timing', { scope: SCOPE, wallMs: performance.now() - startedAtMs, workerStats });
    // Must be read before `close`, which drops the decoder. There is no snapshot if the sources
    // fell back to media elements.
    const snapshot = this.sources.getDecoderSnapshot();
    if (snapshot) telemetry.record('decoder_source_runtime_summary', { scope: SCOPE, snapshot });
    return bytes;
  }

  close(): void {
    this.context.signal?.removeEventListener('abort', this.terminateWorker);
    this.session.dispose();
    this.terminateWorker();
    this.sources.close();
  }

  /**
   * An arrow function in a field keeps `this` and stays the same reference, which
   * `removeEventListener` needs to find the listener. Running it twice, on abort and on close, is
   * harmless.
   */
  private readonly terminateWorker = () => this.worker.terminate();

  private async addTitleCardFrame(frameIndex: number): Promise<void> {
    // The scene renderer gets only card frames, so it first skips ahead over the video frames
    // since the last card.
    await addTime(this.timing, 'mainThreadDrawMs', () => this.scene.draw(frameIndex));
    const { canvas } = this.scene;
    // The card replaces the worker's last picture. Without this, a following video frame with the
    // earlier timestamp would be sent without a bitmap, as a reuse.
    this.sources.forgetLastPicture();
    await this.post({
      ...describeTitleCardMoment((1000 * frameIndex) / this.context.plan.fps),
      frameIndex,
      precomposited: true,
      bitmap: await createImageBitmap(canvas),
      videoWidth: canvas.width,
      videoHeight: canvas.height,
    });
  }

  private async post(frame: StreamedFrame): Promise<void> {
    // The rejection is handled here, since the promise may sit in the queue for a while before
    // anything awaits it.
    const acknowledged = this.session.postFrame(frame).catch((error: Error) => {
      this.failure ??= error;
    });
    this.inFlight.push(acknowledged);
    // With a limit of 4, the fourth frame waits for the oldest, so three are left in flight on
    // return.
    if (this.inFlight.length >= this.context.policy.workerMaxInFlightFrames) await this.waitForOldestFrame();
  }

  private async waitForOldestFrame(): Promise<void> {
    // `shift` removes the promise before it settles, and `addTime` awaits it. The error thrown
    // below may belong to a newer frame than the one awaited.
    await addTime(this.timing, 'workerPostAckMs', () => this.inFlight.shift());
    if (this.failure) throw this.failure;
  }
}
