import { rm } from 'node:fs/promises';
import { messageOf } from '#contracts/base/message-of';
import {
  isTerminalShareJobStage,
  type ShareJobSnapshot,
  type StartShareJobRequest,
} from '#contracts/sharing/share-job';
import { hasShareErrorCode } from '../service/share-api-error';
import { discardFailedShare, finishCancellation } from './cancellation';
import { authorizeAndExport } from './export-phase';
import { runPublishPhase } from './publish-phase';
import {
  createShareJobRecord,
  isExportMeasured,
  needsLocalFiles,
  type ShareJobRecord,
  toPublicSnapshot,
} from './share-job-record';
import { errorCodeOf, type ShareJobDependencies, ShareJobRun } from './share-job-run';
import type { ShareJobStore } from './share-job-store';

const RETAINED_JOB_MAX_AGE_MS = 24 * 60 * 60 * 1000;

type PipelineStep = (run: ShareJobRun) => Promise<void>;

interface ShareJobManagerOptions extends ShareJobDependencies {
  store: ShareJobStore;
  broadcastUpdate(snapshot: ShareJobSnapshot): void;
}

/** Publishes recordings as links. Methods don't wait for the network; the work continues in the background. */
export class ShareJobManager {
  /** Running share jobs by id. */
  private readonly runs = new Map<string, ShareJobRun>();
  private readonly resumedOwners = new Set<string>();
  private readonly startedAtMs = Date.now();

  constructor(private readonly options: ShareJobManagerOptions) {}

  listJobs(): ShareJobSnapshot[] {
    return this.options.store.listJobs().filter(this.isOwn).map(toPublicSnapshot);
  }

  getJob(jobId: string): ShareJobSnapshot | null {
    const job = this.findOwnJob(jobId);
    return job && toPublicSnapshot(job);
  }

  /** Returns the folders of unfinished shares of all accounts, which must not be deleted. */
  listFoldersInUse(): string[] {
    const { store, resolveExportPaths } = this.options;
    return store
      .listJobs()
      .filter((job) => needsLocalFiles(job) && !this.isPastRetention(job))
      .map(({ jobId }) => resolveExportPaths(jobId).jobDir);
  }

  startJob(request: StartShareJobRequest): ShareJobSnapshot {
    const ownerId = this.options.owner.getOwnerId();
    if (ownerId === null) throw new Error('Sign in to share this project.');
    const job = this.persistAndBroadcast(createShareJobRecord(request, ownerId));
    this.runPipeline(job.jobId, (run) => authorizeAndExport(run, request));
    return toPublicSnapshot(job);
  }

  cancelJob(jobId: string): void {
    const job = this.findOwnJob(jobId);
    if (job?.stage === 'failed') this.inBackground(jobId, discardFailedShare(this.createRun(jobId)));
    if (!job || isTerminalShareJobStage(job.stage)) return;
    const runningPipeline = this.runs.get(jobId);
    const run = runningPipeline ?? this.createRun(jobId);
    run.stop();
    run.stored.write({ cancelRequested: true, error: null });
    run.releaseAuthorization();
    if (runningPipeline && job.stage === 'exporting' && job.exportManagerJobId) {
      // Cancels only the export of a share. The share ends after it, because the export writes to the share's folder
      // until then.
      this.options.exports.cancelJob(job.exportManagerJobId);
    } else if (!runningPipeline || job.shareId !== null || !isExportMeasured(job)) {
      this.inBackground(jobId, finishCancellation(run));
    }
    // Does nothing in all other cases, because the running job notices the cancellation and removes what it has
    // created.
  }

  /** Ends all shares to a link that was deleted. */
  endJobsOfLink(linkId: string): void {
    for (const { jobId, stage } of this.listOwnJobsOf(linkId)) {
      if (!isTerminalShareJobStage(stage)) this.cancelJob(jobId);
    }
    this.giveUpFailedJobs(linkId);
  }

  /** Repeats the failed step of a share. Exports can't be repeated, because their input files are deleted. */
  retryJob(jobId: string): void {
    const job = this.findOwnJob(jobId);
    if (job?.stage !== 'failed' || !job.retryable) return;
    if (isExportMeasured(job)) this.continueJob(job);
    else
      this.createRun(jobId).fail(
        'VALIDATION_FAILED',
        'This job can no longer be retried; start a new share instead.',
        false,
      );
  }

  /** Continues the unfinished shares of the signed-in account, once per account. */
  resumePendingJobsOnLaunch(): void {
    const { store, owner } = this.options;
    const ownerId = owner.getOwnerId();
    if (ownerId === null) return;
    this.tellOfUnheardChanges();
    if (this.resumedOwners.has(ownerId)) return void this.repeatStoppedCancellations();
    const jobs = store.listJobs();
    this.resumedOwners.add(ownerId);
    for (const job of jobs) {
      // Assigns shares of older versions, which have no owner, to the first account that signs in.
      if (job.ownerId === null) store.saveJob({ ...job, ownerId });
      if ((job.ownerId ?? ownerId) === ownerId && !this.runs.has(job.jobId)) this.resumeJob(job.jobId);
      if (this.isPastRetention(job) && !job.cancelRequested) {
        store.removeJob(job.jobId);
        void this.cleanupLocalFiles(job.jobId);
      }
    }
  }

  /** Continues cancellations of shares that were stopped by a sign-out. The links may still be live. */
  private repeatStoppedCancellations(): void {
    const stopped = this.options.store.listJobs().filter((job) => job.cancelRequested && job.error !== null);
    for (const { jobId } of stopped) this.cancelJob(jobId);
  }

  private tellOfUnheardChanges(): void {
    const { store, broadcastUpdate } = this.options;
    for (const job of store.listJobs().filter((each) => each.isUnheard && this.isOwn(each))) {
      store.saveJob({ ...job, isUnheard: false });
      broadcastUpdate(toPublicSnapshot(job));
    }
  }

  private resumeJob(jobId: string): void {
    const run = this.createRun(jobId);
    const { job } = run;
    if (job.cancelRequested) this.inBackground(jobId, finishCancellation(run));
    else if (job.stage === 'ready') run.trackCreatedShareUsage();
    else if (isTerminalShareJobStage(job.stage)) return;
    else if (isExportMeasured(job)) this.continueJob(job);
    else run.fail('INTERNAL_ERROR', 'Export was interrupted by quitting and needs to be restarted.', false);
  }

  private continueJob(job: ShareJobRecord): void {
    const stage = job.uploadSessionId ? 'uploading' : 'preparing';
    // Calculates the paths of the video again, because the folder may have changed since the share was stored.
    const { finalPath, thumbnailPath } = this.options.resolveExportPaths(job.jobId);
    const localFiles = { localVideoPath: finalPath, localThumbnailPath: thumbnailPath };
    this.persistAndBroadcast({ ...job, ...localFiles, stage, retryable: false, error: null });
    this.runPipeline(job.jobId);
  }

  private runPipeline(jobId: string, prepare?: PipelineStep): void {
    const run = this.createRun(jobId);
    this.runs.set(jobId, run);
    const work = async () => {
      try {
        await prepare?.(run);
        await runPublishPhase(run);
        run.markEnded(true);
      } catch (error) {
        run.markEnded(false);
        if (!run.signal.aborted) run.warn('has failed:', error);
        // Whether the failed share can be retried, which the library only offers for shares that the service already
        // knows.
        const retryable = run.job.shareId !== null && !hasShareErrorCode(error, 'VALIDATION_FAILED');
        run.fail(errorCodeOf(error), messageOf(error), retryable);
      } finally {
        this.runs.delete(jobId);
      }
      // Removes what a cancelled share has left on the service. A call that was running at that moment may have created
      // or published the share.
      if (run.signal.aborted) await finishCancellation(run);
    };
    this.inBackground(jobId, work());
  }

  private createRun(jobId: string): ShareJobRun {
    const read = () => {
      const job = this.options.store.getJob(jobId);
      if (!job) throw new Error(`The share job "${jobId}" is no longer stored.`);
      return job;
    };
    return new ShareJobRun(this.options, {
      read,
      write: (change) => {
        // The link's id is stored once the service has created the link or a new version of it.
        if (change.shareId) this.giveUpFailedJobs(change.shareId);
        this.persistAndBroadcast({ ...read(), ...change });
      },
    });
  }

  private persistAndBroadcast(record: ShareJobRecord): ShareJobRecord {
    // Postpones the notification of a failed share while another account is signed in, which must not see the failure.
    const isUnheard = !this.isOwn(record) && this.options.owner.getOwnerId() !== null;
    const job = { ...record, isUnheard, updatedAtIso: new Date().toISOString() };
    this.options.store.saveJob(job);
    if (!isUnheard) this.options.broadcastUpdate(toPublicSnapshot(job));
    if (!needsLocalFiles(job)) this.inBackground(job.jobId, this.promoteThumbnailThenCleanup(job));
    return job;
  }

  /** Moves the thumbnail to the library's cache, so that it needn't be downloaded. */
  private async promoteThumbnailThenCleanup(job: ShareJobRecord): Promise<void> {
    const { jobId, stage, ownerId, shareId, versionId, localThumbnailPath, thumbnailUploaded } = job;
    if (
      stage === 'ready' &&
      thumbnailUploaded &&
      this.isOwn(job) &&
      ownerId &&
      shareId &&
      versionId &&
      localThumbnailPath
    ) {
      await this.options.thumbnailCache.putFile(ownerId, shareId, versionId, localThumbnailPath);
    }
    await this.cleanupLocalFiles(jobId);
  }

  private async cleanupLocalFiles(jobId: string): Promise<void> {
    try {
      await rm(this.options.resolveExportPaths(jobId).jobDir, { recursive: true, force: true });
    } catch (error) {
      console.warn(`[share-job][${jobId}] failed to clean up local files:`, messageOf(error));
    }
  }

  /** Logs errors of storing shares. All other errors are handled by the share itself. */
  private inBackground(jobId: string, work: Promise<void>): void {
    work.catch((error) => console.error(`[share-job][${jobId}] could not be stored:`, error));
  }

  /**
   * Whether a share had ended long before this start of the application. One that has failed since is kept, however
   * long the application runs, because the library offers to retry it.
   */
  private isPastRetention(job: ShareJobRecord): boolean {
    const since = job.retryable ? (job.lastRetryableFailureAtIso ?? job.updatedAtIso) : job.createdAtIso;
    return isTerminalShareJobStage(job.stage) && Date.parse(since) <= this.startedAtMs - RETAINED_JOB_MAX_AGE_MS;
  }

  private listOwnJobsOf(linkId: string): ShareJobRecord[] {
    const jobs = this.options.store.listJobs().filter(this.isOwn);
    return jobs.filter(({ shareId, targetShareId }) => (shareId ?? targetShareId) === linkId);
  }

  /**
   * Gives up failed shares to a link that was deleted, or for which the service has accepted a newer video. The library
   * doesn't offer to retry them any more, so their videos would stay on disk for nothing.
   */
  private giveUpFailedJobs(linkId: string): void {
    for (const job of this.listOwnJobsOf(linkId).filter(({ stage, retryable }) => stage === 'failed' && retryable)) {
      this.persistAndBroadcast({ ...job, stage: 'cancelled', retryable: false, error: null });
    }
  }

  private isOwn = ({ ownerId }: ShareJobRecord) => ownerId !== null && ownerId === this.options.owner.getOwnerId();

  private findOwnJob(jobId: string): ShareJobRecord | null {
    const job = this.options.store.getJob(jobId);
    return job && this.isOwn(job) ? job : null;
  }
}
