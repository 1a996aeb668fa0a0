/*
 * Tries to render a whole export in one worker and tells the caller, by returning null, when
 * another renderer has to do it. A policy first judges the workload. If it agrees, a worker is set
 * up, sent the job and terminated afterwards, and the result or failure is recorded in telemetry
 * and in a shared failure tracker. An abort or a changed source file rejects instead of returning
 * null.
 */
import { messageOf } from '#contracts/base/message-of';
import { throwIfAborted } from '../abort';
import { countOutputFrames } from '../plan/render-plan';
import type { ExportContext } from '../run/export-context';
import { SCOPE } from '../run/export-telemetry';
import { evaluateWorkerJobPolicy, workerJobFailures } from '../runtime/worker-job-policy';
import { assertFilesUnchanged } from '../sources/fetch-source';
import { type FinishedVideo, listSetupBitmaps } from '../worker/worker-protocol';
import { getExportFontAssets } from './export-fonts';
import { askWorker, createExportWorker, postToWorker } from './worker-link';
import { createWorkerSetup } from './worker-setup';

/**
 * One hour, counted from the last progress report and not from the start of the job, since
 * askWorker restarts its timer at each report.
 */
const JOB_TIMEOUT = { ms: 3_600_000, message: 'Worker render job timed out.' };

async function renderInWorker(context: ExportContext): Promise<FinishedVideo> {
  const { scene, plan, media, signal } = context;
  const { sourceUrls, cameraUrls, cameraSegments } = media;
  // If both maps have the same key, the title card image wins, because it is added later.
  const images = new Map([...media.overlayImages, ...media.titleCardImages]);
  const setup = { ...(await createWorkerSetup(context, images)), fontAssets: await getExportFontAssets() };
  // Created only after the setup is complete, so a failure in preparing bitmaps or fonts leaves no
  // worker behind.
  const worker = createExportWorker();
  try {
    return await askWorker(worker, {
      message: {
        ...setup,
        ...{ plan, sourceUrls, cameraUrls, cameraSegments },
        cameraSettingsById: scene.cameraSettingsById,
        type: 'run_job',
      },
      transfer: listSetupBitmaps(setup),
      answerType: 'done',
      timeout: JOB_TIMEOUT,
      abortSignal: signal,
      onProgress: context.reportFrames,
    });
  } catch (error) {
    // Sent before the worker is terminated in the finally block, and for every failure, including
    // a timeout or an abort.
    postToWorker(worker, { type: 'cancel_job' });
    throw error;
  } finally {
    worker.terminate();
  }
}

/**
 * Makes the whole video in one worker. Returns null if that isn't allowed or has failed; a slower renderer then takes
 * over.
 */
export async function runWorkerRenderJob(context: ExportContext, canStream: boolean): Promise<ArrayBuffer | null> {
  const { plan, media, telemetry, workerJobPolicy: policy } = context;
  const job = { scope: SCOPE, frameCount: countOutputFrames(plan), renderSegmentCount: plan.segments.length };
  throwIfAborted(context.signal);
  const sourceBytes = await media.measureFirstSource();
  const workload = { ...plan.outputSize, ...job, fps: plan.fps, sourceBytes };
  const evaluation = evaluateWorkerJobPolicy({ ...workload, policy, canStream });
  if (!evaluation.enabled) {
    telemetry.record('worker_job_skipped', { ...job, ...evaluation });
    return null;
  }

  const startedAtMs = performance.now();
  try {
    const { bytes, stats: workerStats, decoderSnapshot: snapshot } = await renderInWorker(context);
    // A success clears the failures that earlier jobs added.
    workerJobFailures.reset();
    const wallMs = performance.now() - startedAtMs;
    // For example, 600 frames in 20,000 ms give 30 frames per second. The check avoids a division
    // by zero.
    const throughputFps = wallMs > 0 ? (1000 * job.frameCount) / wallMs : 0;
    telemetry.record('worker_job_timing', { ...job, wallMs, throughputFps, workerStats, ...evaluation });
    telemetry.record('decoder_source_runtime_summary', { scope: 'all_render_worker_job', snapshot });
    return bytes;
  } catch (error) {
    // The order matters. An abort must reach the caller as such, and a changed file would spoil
    // any other renderer's result too, so both reject before the failure is counted and null asks
    // for the fallback.
    throwIfAborted(context.signal);
    await assertFilesUnchanged(context.files, context.signal);
    workerJobFailures.add();
    telemetry.record('worker_job_fallback', {
      ...job,
      errorMessage: messageOf(error),
      fallbackTo: 'existing_render_pipeline',
      ...evaluation,
      autoState: workerJobFailures.describe(),
    });
    return null;
  }
}
