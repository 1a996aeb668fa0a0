import { throwIfAborted } from '../abort';
import { VideoDecoderSource } from '../decode/video-decoder-source';
import { createExportMediaSource } from '../sources/media-source';
import { loadWorkerFontAssets } from './worker-fonts';
import { closeBitmaps, listSetupBitmaps, type PostToPage, type RunJobMessage } from './worker-protocol';
import { WorkerVideo } from './worker-video';

const FRAMES_PER_PROGRESS = 3;

const toSide = (length: number) => Math.max(1, Math.round(length));

/** Decodes, composes and encodes every frame of a plan, and posts the file. */
export async function runWholeJob(job: RunJobMessage, post: PostToPage, signal: AbortSignal): Promise<void> {
  const decoders: (VideoDecoderSource | null)[] = [];
  let video: WorkerVideo | undefined;

  /** Frames of another source in place of an undecodable one would make a wrong video: the page has other ways. */
  function findDecoder(sourceIndex: number): VideoDecoderSource {
    const decoder = decoders[sourceIndex in decoders ? sourceIndex : 0];
    if (!decoder) throw new Error('Worker VideoDecoder source is unavailable for this file.');
    return decoder;
  }

  try {
    const canvas = new OffscreenCanvas(toSide(job.canvasWidth), toSide(job.canvasHeight));
    const context = canvas.getContext('2d', { alpha: false });
    if (!context) throw new Error('Failed to create worker canvas context for render job.');
    for (const url of job.sourceUrls) {
      decoders.push(await VideoDecoderSource.create(await createExportMediaSource(url), job.cropRegion));
    }
    const firstDecoder = findDecoder(0);
    for (const { sourceIndex } of job.frames) findDecoder(sourceIndex);
    await loadWorkerFontAssets(job.fontAssets);
    throwIfAborted(signal);

    const saturatedMessage = 'Worker job encoder queue remained saturated for too long.';
    video = await WorkerVideo.open(context, job, { saturatedMessage, post, signal });
    for (const frame of job.frames) {
      throwIfAborted(signal);
      const startedAtMs = performance.now();
      const decoder = findDecoder(frame.sourceIndex);
      const { picture, pictureId } = await decoder.getFrameAtTime(frame.videoTime);
      throwIfAborted(signal);
      const sourceRect = { x: 0, y: 0, width: decoder.videoWidth, height: decoder.videoHeight };
      const sourceKey = `${frame.sourceIndex}:${pictureId}`;
      await video.addFrame(frame, { source: picture, sourceRect, sourceKey }, startedAtMs);
      const { framesProcessed } = video;
      if (framesProcessed % FRAMES_PER_PROGRESS === 0 || framesProcessed === job.frames.length) {
        post({ type: 'progress', framesProcessed });
      }
    }
    throwIfAborted(signal);
    const finished = await video.finish();
    post({ type: 'done', ...finished, decoderSnapshot: firstDecoder.getDebugSnapshot() }, [finished.bytes]);
  } finally {
    video?.close();
    for (const decoder of decoders) decoder?.close();
    closeBitmaps(listSetupBitmaps(job));
  }
}
