import type { ExportJobSnapshot } from '#contracts/export/export-job';
import { getPageBridge } from '#page-services/page-bridge';
import { type ExportOutcome, type ExportRun, formatExportEngineLabel } from './export-outcome';

/** The newest state of every job since it was opened, so that none is missed while a job's id is still unknown. */
interface JobWatch {
  /** Reports the job's progress until it ends. The signal asks the main process to cancel it. */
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
