/*
 * Turns the features of the browser, the plan and the options of one export into three flags, and
 * records them in the telemetry together with what led to them. The check of the encoder
 * configuration changes no flag: a negative answer is logged and recorded, and the renderers may
 * still be tried.
 */
import { hasVideoEncoder, isExportEncoderConfigSupported } from '../encode/encoder-config';
import type { ExportContext } from './export-context';

/**
 * Decides for each renderer whether it can make this video here: one worker alone, a worker that gets the frames from
 * the page, or the main thread.
 */
export async function decideCapabilities({ scene, plan, media, telemetry, ...context }: ExportContext) {
  const format = { ...plan.encodedSize, fps: plan.fps, compression: scene.exportSettings.compression };
  const webCodecsConfigSupported = await isExportEncoderConfigSupported(format);
  if (!webCodecsConfigSupported) {
    console.warn(
      '[video-encoder] WebCodecs preflight was inconclusive/unsupported; attempting runtime init with fallback.',
    );
    telemetry.record('webcodecs_preflight_inconclusive', format);
  }

  const { hasCameraOverlays } = media;
  const hasVideoDecoderApi = typeof VideoDecoder !== 'undefined';
  const hasWorkerApi = typeof Worker !== 'undefined';
  const hasOffscreenCanvasApi = typeof OffscreenCanvas !== 'undefined';
  // `typeof` is needed because reading an undeclared global throws.
  const isReadyForWorkers =
    hasVideoEncoder() && hasWorkerApi && hasOffscreenCanvasApi && typeof createImageBitmap !== 'undefined';
  // A canvas crop or a camera rules out only the worker that gets its frames from the page, not
  // the whole job below.
  const supportsWorkerRenderer = isReadyForWorkers && !plan.canvasCrop && !hasCameraOverlays;
  // The whole job depends on `VideoDecoder`, so forcing capture from an element rules it out.
  const mayDecodeFrames = hasVideoDecoderApi && context.decoderMode !== 'force-html-seek-capture';
  const capabilities = {
    supportsWorkerRenderer,
    supportsWorkerJobRenderer: isReadyForWorkers && context.workerJobPolicy.enabled && mayDecodeFrames,
    supportsMainThreadWebCodecsRenderer: hasVideoEncoder(),
  };
  // The reason names cameras only: it stays null when a missing feature or a canvas crop disables
  // the worker.
  telemetry.record('capabilities', {
    ...capabilities,
    workerRendererDisabledReason:
      isReadyForWorkers && hasCameraOverlays ? 'camera_overlays_require_main_thread_composition' : null,
    webCodecsConfigSupported,
    hasCameraOverlays,
    hasRenderableImageOverlays: scene.imageOverlays.some(({ src }) => src),
    hasVideoDecoderApi,
    hasWorkerApi,
    hasOffscreenCanvasApi,
  });
  return capabilities;
}
