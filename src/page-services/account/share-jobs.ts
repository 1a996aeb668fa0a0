import { isTerminalShareJobStage, type ShareJobSnapshot } from '#contracts/sharing/share-job';

/** Returns when a share job last changed. An invalid time counts as the oldest. */
function changedAtMs({ updatedAt }: ShareJobSnapshot): number {
  const time = Date.parse(updatedAt);
  return Number.isNaN(time) ? Number.NEGATIVE_INFINITY : time;
}

/** Returns the share job that changed last, or the first of several with the same time. */
export const latestByUpdatedAt = (jobs: readonly ShareJobSnapshot[]): ShareJobSnapshot | null =>
  jobs.reduce<ShareJobSnapshot | null>(
    (latest, job) => (!latest || changedAtMs(job) > changedAtMs(latest) ? job : latest),
    null,
  );

export const isActiveShareJob = ({ stage }: ShareJobSnapshot): boolean => !isTerminalShareJobStage(stage);

/** Finds the upload of the project's share that is still running. */
export const findActiveShareJob = (jobs: readonly ShareJobSnapshot[], projectId: string): ShareJobSnapshot | null =>
  latestByUpdatedAt(jobs.filter((job) => job.sourceProjectId === projectId && isActiveShareJob(job)));

/** Replaces the job in the list, or appends it. */
export function upsertShareJob(jobs: readonly ShareJobSnapshot[], job: ShareJobSnapshot): ShareJobSnapshot[] {
  const isKnown = jobs.some(({ jobId }) => jobId === job.jobId);
  return isKnown ? jobs.map((other) => (other.jobId === job.jobId ? job : other)) : [...jobs, job];
}
