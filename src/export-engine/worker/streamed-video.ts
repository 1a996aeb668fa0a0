/*
 * Draws each frame on one canvas and then hands that canvas to the encoder, together with the
 * frame's index and the time its drawing began. Pictures are either composed here with the scene's
 * layers or arrive finished and are just scaled to the canvas. Both ways share the canvas, so a
 * caller should wait for one frame before adding the next.
 */
import type { FrameMoment, FramePictures } from '#render-model/compose/frame-scene';
import { type Composition, createComposition, forgetLastFrame } from '#render-model/compose/stage-frame';
import { TimedComposer } from '../frames/timed-composer';
import type { FinishedVideo, PostToPage, WorkerSetup } from './worker-protocol';
import { WorkerVideo } from './worker-video';

type IndexedMoment = FrameMoment & { frameIndex: number };

/** A video whose frames are composed from pictures that the page sends. */
export class StreamedVideo {
  static async open(
    context: OffscreenCanvasRenderingContext2D,
    setup: WorkerSetup,
    post: PostToPage,
  ): Promise<StreamedVideo> {
    const saturatedMessage = 'Worker WebCodecs encoder queue remained saturated for too long.';
    const composer = new TimedComposer();
    const video = await WorkerVideo.open(context.canvas, setup, { composer, saturatedMessage, post });
    const images = new Map(setup.imageOverlayBitmaps.map(({ src, bitmap }) => [src, bitmap]));
    const composition = createComposition(context, { ...setup, images, wallpaper: setup.wallpaperBitmap });
    return new StreamedVideo(context, composition, composer, video);
  }

  private constructor(
    private readonly context: OffscreenCanvasRenderingContext2D,
    private readonly composition: Composition,
    private readonly composer: TimedComposer,
    private readonly video: WorkerVideo,
  ) {}

  get framesProcessed(): number {
    return this.video.framesProcessed;
  }

  addFrame(frame: IndexedMoment, pictures: FramePictures): Promise<void> {
    const startedAtMs = performance.now();
    // The result tells the encoding side whether the canvas was drawn for this frame.
    const isDrawn = this.composer.compose(this.composition, frame, pictures, { motionBlur: 'smear' });
    return this.video.addFrame(frame.frameIndex, isDrawn, startedAtMs);
  }

  /** Encodes a frame that the page has already drawn, and closes its bitmap. */
  addFinishedFrame(frame: IndexedMoment, bitmap: ImageBitmap): Promise<void> {
    const { context, composition } = this;
    const startedAtMs = performance.now();
    try {
      this.composer.draw(() => context.drawImage(bitmap, 0, 0, context.canvas.width, context.canvas.height));
    } finally {
      // Closes the bitmap even if drawing fails, since no one else keeps it.
      bitmap.close();
    }
    // The canvas now shows a picture that the composition didn't draw. If the next frame reuses
    // the source from before, comparing it with the remembered frame would be misleading.
    forgetLastFrame(composition);
    return this.video.addFrame(frame.frameIndex, true, startedAtMs);
  }

  finish(): Promise<FinishedVideo> {
    return this.video.finish();
  }

  close(): void {
    this.video.close();
  }
}
