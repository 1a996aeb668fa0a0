/**
 * Exports a video in an ordinary browser. Without a main process, the page creates the video itself and the browser
 * downloads it.
 */
import type { ExportTelemetrySummary } from '#contracts/export/export-job';
import { isExportAbortError, throwIfAborted } from '#export-engine/abort';
import { describeLastExportPath } from '#export-engine/run/last-export-path';
import { createManagedObjectUrl, revokeManagedObjectUrl } from '#page-services/media/managed-object-urls';
import type { ExportInput } from '../start/export-scene';
import { type ExportOutcome, type ExportRun, formatExportEngineLabel } from './export-outcome';

/** Highest progress before the file exists. The engine already reports its end a moment earlier. */
const MOST_PROGRESS = 0.99;

/**
 * The engine is loaded at the first call. Later calls get the same module, so an export finds what
 * the background preparation has set up in it.
 */
export const loadExportEngine = () => import('#export-engine/engine');

/**
 * `String` puts the error's name before its message, so either of them can match. Abort errors are
 * excluded first, or a cancelled export could start again.
 */
const isFilesystemError = (failure: unknown): boolean =>
  !isExportAbortError(failure) && /errnoerror|fs error/i.test(String(failure));

function download(video: Blob, { projectName, exportSettings }: ExportInput): void {
  // "My: Demo/1" becomes "My Demo1", and "?!" leaves nothing, so the fallback is used. `\w` covers
  // ASCII only, which means that accented letters are dropped too.
  const name = projectName.replace(/[^\w\s-]/g, '').trim() || 'zoom-video';
  const href = createManagedObjectUrl(video);
  Object.assign(document.createElement('a'), { href, download: `${name}.${exportSettings.format}` }).click();
  revokeManagedObjectUrl(href);
}

export async function exportInPage(input: ExportInput, { meter, signal }: ExportRun): Promise<ExportOutcome> {
  const engine = await loadExportEngine();
  let summary: ExportTelemetrySummary | undefined;
  const encode = (performanceMode = input.exportPerformanceMode, workerJobMode = input.exportWorkerJobMode) =>
    engine.encodeVideoWithZooms(input, (progress) => meter.report(Math.min(MOST_PROGRESS, progress)), {
      performanceMode,
      workerJobMode,
      decoderMode: input.exportDecoderMode,
      abortSignal: signal,
      onTelemetrySummary: (latest) => {
        summary = latest;
      },
    });
  const video = await encode().catch((failure: unknown) => {
    if (!isFilesystemError(failure)) throw failure;
    console.warn('[export] Filesystem error encountered. Resetting encoder runtime and retrying.', failure);
    engine.resetVideoEncoderRuntime();
    // Without this check, a cancellation during the failed attempt would still begin a second one.
    throwIfAborted(signal);
    // The meter never goes back by itself. Without a restart the bar would stand still until the
    // second attempt had passed the first.
    meter.restart(Date.now());
    // Nothing catches a failure of this second attempt here, so it reaches the caller.
    return encode('off', 'off');
  });
  download(video, input);
  const lastExportPathLabel = describeLastExportPath(summary);
  return {
    status: 'completed',
    filePath: null,
    engine: formatExportEngineLabel({ engine: 'renderer', lastExportPathLabel }),
  };
}
