/*
 * Turns a planned export into the bytes of an MP4 by trying up to three paths in order: the whole
 * job in one worker, frames streamed from the page to a worker, and rendering on the main thread.
 * A path that yields nothing hands over to the next, which begins again with its own renderer. The
 * streamed and main-thread paths share one sequence: open the sources, run the frame loop,
 * finalize, close. Telemetry records each choice and fallback along the way.
 */
import { messageOf } from '#contracts/base/message-of';
import { throwIfAborted } from '../abort';
import { runFrameLoop } from '../frames/frame-loop';
import type { FrameRenderer } from '../frames/frame-renderer';
import { MainThreadRenderer } from '../frames/main-thread-renderer';
import { StreamingRenderer } from '../frames/streaming-renderer';
import { runWorkerRenderJob } from '../sessions/worker-render-job';
import { assertFilesUnchanged } from '../sources/fetch-source';
import { decideCapabilities } from './capabilities';
import type { ExportContext } from './export-context';
import { SCOPE } from './export-telemetry';

/** An MP4 without sound, and the name of the renderer that made it. */
interface RenderedVideo {
  bytes: ArrayBuffer;
  /**
   * A label for the path that produced the bytes, such as 'all_render_worker_direct_mp4', not a
   * location on disk.
   */
  finalPath: string;
}

async function renderWith(renderer: FrameRenderer, context: ExportContext): Promise<ArrayBuffer> {
  const { plan, telemetry } = context;
  const attempt = { scope: SCOPE, renderer: renderer.name };
  try {
    if (plan.fillers.length > 0) {
      const cards = { fillerCount: plan.fillers.length, fillerFrameCount: plan.titleCardFrames };
      telemetry.record('filler_inline_integration_enabled', { ...attempt, ...cards });
    }
    // The event below needs this result, so a renderer counts as selected only once its sources
    // have opened.
    const usesVideoDecoder = await renderer.openSources();
    telemetry.record('render_renderer_selected', { ...attempt, usesVideoDecoder, totalFrames: plan.totalFrames });
    await runFrameLoop(renderer, context);
    // The await matters: without it, the finally block would close the renderer while finalize is
    // still running.
    return await renderer.finalize();
  } finally {
    renderer.close();
  }
}

/**
 * Makes the video by streaming its frames to a worker. Returns null if the main thread must render the video instead.
 */
async function streamToWorker(context: ExportContext): Promise<ArrayBuffer | null> {
  const { telemetry, signal } = context;
  const renderer = await StreamingRenderer.start(context);
  if (!renderer) {
    // Comes before the fallback is recorded, so that a cancelled export rejects here instead of
    // starting again on the main thread.
    throwIfAborted(signal);
    telemetry.record('worker_init_fallback', { scope: SCOPE, fallbackTo: 'main-thread-webcodecs' });
    return null;
  }
  try {
    return await renderWith(renderer, context);
  } catch (error) {
    // Two cases must not lead to a fallback, and both leave by throwing: a cancel, and a failed
    // check of the source files. Any other error is recorded and becomes null, which sends the
    // caller to the main thread.
    throwIfAborted(signal);
    await assertFilesUnchanged(context.files, signal);
    const fallback = { from: renderer.name, to: 'main-thread-webcodecs', errorMessage: messageOf(error) };
    telemetry.record('render_runtime_fallback', { scope: SCOPE, ...fallback });
    return null;
  }
}

/** Tries the fastest renderer that supports the scene. If it fails, the next one starts at the first frame. */
export async function renderVideo(context: ExportContext): Promise<RenderedVideo> {
  const { plan, telemetry } = context;
  const { totalFrames, outputTimelineDuration } = plan;
  const capabilities = await decideCapabilities(context);
  if (totalFrames === 0) throw new Error('Export requires at least one non-empty segment.');
  // The main-thread renderer is the last resort for both worker paths, so without it nothing is
  // tried at all.
  if (!capabilities.supportsMainThreadWebCodecsRenderer) {
    throw new Error('This build of the app cannot access the platform H.264 encoder required for export.');
  }
  const renderSegments = plan.segments.length;
  telemetry.record('plan_summary', {
    totalFrames,
    outputTimelineDuration,
    outputTimelineDurationWithFillers: plan.outputDuration,
    renderSegments,
    path: 'platform_all_render',
  });

  const { supportsWorkerJobRenderer, supportsWorkerRenderer } = capabilities;
  // False if the capability is missing; otherwise the job's result, where an empty one means that
  // the next path must take over.
  const wholeJob = supportsWorkerJobRenderer && (await runWorkerRenderJob(context, supportsWorkerRenderer));
  if (wholeJob) {
    telemetry.record('video_path_selected', { path: 'all_render_worker_job', renderSegments, totalFrames });
    return { bytes: wholeJob, finalPath: 'all_render_worker_job_direct_mp4' };
  }
  telemetry.record('video_path_selected', { path: 'all_render', renderSegments });
  const streamed = supportsWorkerRenderer && (await streamToWorker(context));
  if (streamed) return { bytes: streamed, finalPath: 'all_render_worker_direct_mp4' };
  // Nothing catches errors here, so a failure on this path fails the export.
  const bytes = await renderWith(await MainThreadRenderer.start(context), context);
  return { bytes, finalPath: 'all_render_main_thread_webcodecs_direct_mp4' };
}
