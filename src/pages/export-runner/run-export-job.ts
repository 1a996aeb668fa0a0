/*
 * Fetches a pending export request by its job ID, runs the export engine on it and reports each
 * step through the page bridge. The inner function returns the final report or throws, and a
 * thrown value is turned into a cancelled or failed report, so both ways meet in a single last
 * report. The request and the telemetry summary are kept outside the inner functions, so that
 * reports sent after a failure still carry them. A cancel order aborts the caller's controller,
 * whose signal the engine receives.
 */
import { listEngineSelectionLines } from '#contracts/export/engine-selection-lines';
import { explainWriteFailure } from '#contracts/export/explain-write-failure';
import type { ExportJobUpdate, ExportStartRequest, ExportTelemetrySummary } from '#contracts/export/export-job';
import { isExportAbortError } from '#export-engine/abort';
import { describeLastExportPath } from '#export-engine/run/last-export-path';
import { toLocalAssetUrl } from '#page-services/media/local-asset-url';
import { getPageBridge } from '#page-services/page-bridge';
import { describeExportFailure } from './describe-export-failure';

type Report = Omit<ExportJobUpdate, 'jobId' | 'architectureVersion'>;

const NOT_FOUND = 'Pending export job not found.';

/**
 * Derives the stage from the overall progress, testing the highest limit first: 0.96 is
 * finalizing, 0.8 is audio and 0.05 is rendering.
 */
function describeStage(progress: number): Pick<Report, 'stage' | 'message'> {
  if (progress >= 0.95) return { stage: 'finalizing', message: 'Finalizing export...' };
  if (progress >= 0.7) return { stage: 'audio', message: 'Building audio...' };
  return { stage: 'rendering', message: 'Rendering frames...' };
}

/**
 * Tests for an abort first, so that a cancelled job is neither logged nor reported as an error.
 * `request` is null if fetching it failed; then there is no output path with which to explain the
 * text.
 */
function describeEnd(failure: unknown, request: ExportStartRequest | null): Report {
  if (isExportAbortError(failure)) return { stage: 'cancelled', status: 'cancelled', message: 'Export cancelled.' };
  console.error('[export-runner] Export failed:', failure);
  const text = describeExportFailure(failure);
  const errorMessage = request ? explainWriteFailure(text, request.outputTarget.tempPath) : text;
  return { stage: 'failed', status: 'failed', message: 'Export failed.', errorMessage };
}

/** Runs an export job. Reports its progress, and its result exactly once. */
export async function runExportJob(jobId: string, run: AbortController): Promise<void> {
  const bridge = getPageBridge();
  // Subscribes before the request is fetched, so that an early cancel isn't lost. Orders for other
  // jobs arrive here, too.
  const unsubscribe = bridge.onExportJobCancel((order) => order.jobId === jobId && run.abort());
  let request: ExportStartRequest | null = null;
  let telemetrySummary: ExportTelemetrySummary | null = null;

  // Adds what is known of the job so far. Before the request has arrived, its fields are left out
  // and the default architecture version is used.
  async function report(fields: Report): Promise<void> {
    const { scene, engineSelectionTelemetry, engineSelectionAudit } = request ?? {};
    const update: ExportJobUpdate = {
      jobId,
      architectureVersion: scene?.architectureVersion ?? 'desktop-runner-v1',
      ...(engineSelectionTelemetry && { engineSelectionTelemetry }),
      ...(engineSelectionAudit && { engineSelectionAudit }),
      telemetrySummary,
      lastExportPathLabel: describeLastExportPath(telemetrySummary),
      ...fields,
    };
    // A failed report is only logged. Otherwise it would end a running export, or become an
    // unhandled rejection where progress isn't awaited.
    await bridge.reportExportJobUpdate(update).catch((error) => console.warn('[export-runner] Report failed:', error));
  }

  async function exportRequest(): Promise<Report> {
    request = await bridge.consumePendingExportJob(jobId);
    if (!request) return { stage: 'failed', status: 'failed', message: NOT_FOUND, errorMessage: NOT_FOUND };
    for (const line of listEngineSelectionLines(jobId, request)) console.log(line);
    await report({ stage: 'preparing', status: 'running', progress: 0, message: 'Preparing export...' });

    const { cursorDataJson } = request;
    // Malformed cursor text throws here, and the job ends as failed.
    const scene = cursorDataJson ? { ...request.scene, cursorData: JSON.parse(cursorDataJson) } : request.scene;
    // Doesn't wait for the report, so slow delivery doesn't hold up the engine.
    const onProgress = (progress: number) => void report({ ...describeStage(progress), status: 'running', progress });
    // Imports the engine dynamically, to keep it out of files that other pages load at their start.
    const { executeVideoExport } = await import('#export-engine/engine');
    const result = await executeVideoExport(scene, onProgress, {
      performanceMode: scene.exportPerformanceMode,
      workerJobMode: scene.exportWorkerJobMode,
      decoderMode: scene.exportDecoderMode,
      architectureVersion: scene.architectureVersion,
      engineSelectionTelemetry: request.engineSelectionTelemetry,
      abortSignal: run.signal,
      outputTarget: request.outputTarget,
      outputBridge: bridge,
      normalizeSourceUrl: toLocalAssetUrl,
      // Stored at once rather than taken from the result, because a failed export has no result
      // but still reports its summary.
      onTelemetrySummary: (summary) => {
        telemetrySummary = summary;
      },
    });
    if (result.kind !== 'file') throw new Error('Desktop export runner expected a file-backed result.');
    const { filePath, fileSizeBytes } = result;
    return {
      stage: 'completed',
      status: 'completed',
      progress: 1,
      message: 'Export complete.',
      filePath,
      fileSizeBytes,
    };
  }

  // The end is settled before unsubscribing, so a cancel that arrives during the last report can't
  // change it.
  const end = await exportRequest().catch((failure) => describeEnd(failure, request));
  unsubscribe();
  await report(end);
}
