import type { ExportJobSnapshot } from '#contracts/export/export-job';
import { getPageBridge } from '#page-services/page-bridge';
import { type ExportOutcome, type ExportRun, formatExportEngineLabel } from './export-outcome';

/** Remembers the latest state of every job, so that no update is missed while the id of a new job is unknown. */
interface JobWatch {
  /** Reports the progress of a job until it ends. Aborting the signal cancels the job. */
  follow(jobId: string, run: ExportRun): Promise<ExportOutcome>;
  close(): void;
}

function toOutcome(job: ExportJobSnapshot): ExportOutcome {
  if (job.status === 'completed') {
    return { status: 'completed', filePath: job.filePath ?? job.outputPath, engine: formatExportEngineLabel(job) };
  }
  return job.status === 'failed'
    ? { status: 'failed', cause: job.errorMessage ?? job.message ?? 'Unknown export error', detail: job.errorMessage }
    : { status: 'cancelled' };
}

export function watchExportJobs(): JobWatch {
  const bridge = getPageBridge();
  const jobs = new Map<string, ExportJobSnapshot>();
  let onUpdate = (_job: ExportJobSnapshot) => {};
  const close = bridge.onExportJobUpdate((job) => {
    jobs.set(job.jobId, job);
    onUpdate(job);
  });

  const follow: JobWatch['follow'] = (jobId, { meter, signal }) =>
    new Promise((resolve) => {
      signal.addEventListener('abort', () => bridge.exportCancel(jobId).catch(() => {}));
      onUpdate = (job) => {
        if (job.jobId !== jobId) return;
        if (typeof job.progress === 'number') meter.report(job.progress);
        if (typeof job.liveSecondsLeft === 'number') meter.reportSecondsLeft(job.liveSecondsLeft);
        if (job.status !== 'running') resolve(toOutcome(job));
      };
      const known = jobs.get(jobId);
      if (known) onUpdate(known);
    });
  return { follow, close };
}
