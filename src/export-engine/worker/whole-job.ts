/*
 * Runs one export from start to end inside the worker. It opens the decoders and loads the fonts,
 * then draws each output frame on the renderer's canvas and lets the video encode that same
 * canvas. The loop awaits the encoding of a frame before it draws the next, because both steps
 * share the canvas. Cancellation leaves by an exception, like a failure, so the `finally` block
 * cleans up however the job ends.
 */
import { throwIfAborted } from '../abort';
import { VideoDecoderSource } from '../decode/video-decoder-source';
import { SceneRenderer } from '../frames/scene-renderer';
import { countOutputFrames } from '../plan/render-plan';
import { loadWorkerFontAssets } from './worker-fonts';
import { closeBitmaps, listSetupBitmaps, type PostToPage, type RunJobMessage } from './worker-protocol';
import { WorkerVideo } from './worker-video';

const FRAMES_PER_PROGRESS = 3;

/** Decodes, composes and encodes all frames of a plan, and sends the file to the page. */
export async function runWholeJob(job: RunJobMessage, post: PostToPage, signal: AbortSignal): Promise<void> {
  const { plan } = job;
  const decoders: VideoDecoderSource[] = [];
  let video: WorkerVideo | undefined;

  /**
   * Opens a video for decoding. Rejects if the video can't be decoded; the page then uses another renderer, which can
   * still read it.
   */
  async function openVideo(url: string): Promise<VideoDecoderSource> {
    const decoder = await VideoDecoderSource.create(url, null);
    if (!decoder) throw new Error('Worker VideoDecoder source is unavailable for this file.');
    // Registered at once, so that this decoder is closed even if a later video can't be opened.
    decoders.push(decoder);
    return decoder;
  }

  try {
    const sources: VideoDecoderSource[] = [];
    for (const url of job.sourceUrls) sources.push(await openVideo(url));
    const cameras = new Map<string, VideoDecoderSource>();
    for (const [videoUrl, url] of job.cameraUrls) cameras.set(videoUrl, await openVideo(url));
    const pictures = new Map(job.imageOverlayBitmaps.map(({ src, bitmap }) => [src, bitmap]));
    await loadWorkerFontAssets(job.fontAssets);
    throwIfAborted(signal);

    const renderer = new SceneRenderer(job, plan, { sources, cameras, pictures, wallpaper: job.wallpaperBitmap });
    const { canvas, composer } = renderer;
    const saturatedMessage = 'Worker job encoder queue remained saturated for too long.';
    video = await WorkerVideo.open(canvas, job, { composer, saturatedMessage, post, signal });
    const frameCount = countOutputFrames(plan);
    for (let frameIndex = 0; frameIndex < frameCount; frameIndex++) {
      throwIfAborted(signal);
      const startedAtMs = performance.now();
      const isChanged = await renderer.draw(frameIndex);
      // The job may have been cancelled while the frame was drawn; such a frame isn't encoded any
      // more.
      throwIfAborted(signal);
      await video.addFrame(frameIndex, isChanged, startedAtMs);
      const { framesProcessed } = video;
      // With 8 frames, this posts after frames 3, 6 and 8, so the last count reaches the page even
      // if it isn't a multiple of 3.
      if (framesProcessed % FRAMES_PER_PROGRESS === 0 || framesProcessed === frameCount) {
        post({ type: 'progress', framesProcessed });
      }
    }
    throwIfAborted(signal);
    const finished = await video.finish();
    // Transfers the file's buffer instead of copying it. The snapshot needs at least one source
    // video.
    post({ type: 'done', ...finished, decoderSnapshot: sources[0]!.getDebugSnapshot() }, [finished.bytes]);
  } finally {
    // Still undefined if a decoder, the renderer or the encoder failed to open.
    video?.close();
    for (const decoder of decoders) decoder.close();
    closeBitmaps(listSetupBitmaps(job));
  }
}
