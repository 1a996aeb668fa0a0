import { FrameAcknowledgements } from './frame-acknowledgements';
import { StreamedVideo } from './streamed-video';
import { loadWorkerFontAssets } from './worker-fonts';
import {
  closeBitmaps,
  type InitMessage,
  listSetupBitmaps,
  type PostToPage,
  type StreamedFrame,
} from './worker-protocol';
import { resolveWorkerTuning } from './worker-tuning';

const WORKER_PROGRESS_MIN_INTERVAL_MS = 120;
/** Smallest side that encoders accept. Smaller canvases are only used to warm up the worker. */
const SMALLEST_ENCODED_SIDE = 16;
const NOT_INITIALIZED = 'Worker not initialized';

/** The last picture received from the page, for frames that reuse it. */
class KeptBitmap {
  private bitmap: ImageBitmap | null = null;

  /**
   * Returns the picture that came with the frame, or the previous one if the frame reuses it. Null if there is neither.
   */
  resolve({ bitmap, reusePreviousBitmap }: StreamedFrame): ImageBitmap | null {
    if (reusePreviousBitmap) {
      bitmap?.close();
      return this.bitmap;
    }
    if (!bitmap) return null;
    this.clear();
    this.bitmap = bitmap;
    return bitmap;
  }

  clear(): void {
    this.bitmap?.close();
    this.bitmap = null;
  }
}

/** Composes and encodes frames that the page sends one by one, for at most one video file at a time. */
export class StreamingMode {
  readonly acknowledgements: FrameAcknowledgements;
  private setup: InitMessage | null = null;
  private video: StreamedVideo | null = null;
  private readonly source = new KeptBitmap();
  private lastProgressAtMs = 0;

  constructor(private readonly post: PostToPage) {
    this.acknowledgements = new FrameAcknowledgements(post);
  }

  async init(setup: InitMessage): Promise<void> {
    this.acknowledgements.flush();
    this.discardFile();
    if (this.setup) closeBitmaps(listSetupBitmaps(this.setup));
    this.setup = setup;
    await loadWorkerFontAssets(setup.fontAssets);
    if (Math.min(setup.canvas.width, setup.canvas.height) >= SMALLEST_ENCODED_SIDE) await this.openFile();
    this.post({ type: 'init_ack' });
  }

  async beginSegment(): Promise<void> {
    this.acknowledgements.flush();
    await this.openFile();
    this.post({ type: 'init_ack' });
  }

  async addFrame(frame: StreamedFrame): Promise<void> {
    const { setup, video } = this;
    if (!setup || !video) {
      frame.bitmap?.close();
      return this.refuse(NOT_INITIALIZED);
    }
    const { precomposited } = frame;
    const source = precomposited ? frame.bitmap : this.source.resolve(frame);
    if (!source) {
      const missing = frame.reusePreviousBitmap ? 'Missing cached source bitmap for reuse' : 'Missing frame bitmap';
      return this.refuse(precomposited ? 'Missing precomposited frame bitmap' : missing);
    }

    if (precomposited) await video.addFinishedFrame(frame, source);
    else {
      const sourceRect = { x: 0, y: 0, width: frame.videoWidth, height: frame.videoHeight };
      await video.addFrame(frame, { source, sourceRect, sourceKey: source });
    }
    this.acknowledgements.add(frame.frameIndex, resolveWorkerTuning(setup.performanceTuning).frameAckBatchSize);
    if (performance.now() - this.lastProgressAtMs < WORKER_PROGRESS_MIN_INTERVAL_MS) return;
    this.lastProgressAtMs = performance.now();
    this.post({ type: 'progress', framesProcessed: video.framesProcessed });
  }

  async finalize(): Promise<void> {
    if (!this.video) return this.refuse('Nothing to finalize');
    this.acknowledgements.flush();
    const finished = await this.video.finish();
    this.post({ type: 'done', ...finished }, [finished.bytes]);
    this.discardFile();
  }

  /** Discards the video file being written. The worker stays ready for another one. */
  discardFile(): void {
    this.video?.close();
    this.video = null;
    this.source.clear();
  }

  private async openFile(): Promise<void> {
    const { setup, post } = this;
    if (!setup) throw new Error(NOT_INITIALIZED);
    if (this.video) throw new Error('Worker streaming encoder is already active.');
    const context = setup.canvas.getContext('2d', { alpha: false });
    if (!context) throw new Error('Failed to create worker 2D context.');
    this.video = await StreamedVideo.open(context, setup, post);
  }

  /** Reports an invalid message to the page. The video file being written stays open. */
  private refuse(message: string): void {
    this.post({ type: 'error', message });
  }
}
