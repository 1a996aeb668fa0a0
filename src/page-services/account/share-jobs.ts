import { isTerminalShareJobStage, type ShareJobSnapshot } from '#contracts/sharing/share-job';

/** A time that can't be read is older than any other. */
function changedAtMs({ updatedAt }: ShareJobSnapshot): number {
  const time = Date.parse(updatedAt);
  return Number.isNaN(time) ? Number.NEGATIVE_INFINITY : time;
}

/** The job that changed last; the first of several that changed at once. */
export const latestByUpdatedAt = (jobs: readonly ShareJobSnapshot[]): ShareJobSnapshot | null =>
  jobs.reduce<ShareJobSnapshot | null>(
    (latest, job) => (!latest || changedAtMs(job) > changedAtMs(latest) ? job : latest),
    null,
  );

export const isActiveShareJob = ({ stage }: ShareJobSnapshot): boolean => !isTerminalShareJobStage(stage);

/** The share of a project that is still under way. */
export const findActiveShareJob = (jobs: readonly ShareJobSnapshot[], projectId: string): ShareJobSnapshot | null =>
  latestByUpdatedAt(jobs.filter((job) => job.sourceProjectId === projectId && isActiveShareJob(job)));

/** The list with the job in place of its older state, or at the end. */
export function upsertShareJob(jobs: readonly ShareJobSnapshot[], job: ShareJobSnapshot): ShareJobSnapshot[] {
  const isKnown = jobs.some(({ jobId }) => jobId === job.jobId);
  return isKnown ? jobs.map((other) => (other.jobId === job.jobId ? job : other)) : [...jobs, job];
}
