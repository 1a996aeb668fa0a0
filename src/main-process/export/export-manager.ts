import type { WebContents } from 'electron';
import { listEngineSelectionLines } from '#contracts/export/engine-selection-lines';
import type { ExportJobSnapshot, ExportStartRequest, ListedExportJob } from '#contracts/export/export-job';
import { isLiveWindow } from '../app-state';
import type { ReleaseMedia } from '../services';
import { timedRandomPrefix } from '../shell/files/temporary-assets';
import { SleepBlocker } from '../sleep-blocker';
import { CANCELLED, type EngineRun, type ExportJobHandle, isTerminalStatus, type SnapshotChange } from './export-job';
import { deleteJobFiles, rememberJobFiles } from './job-files';
import { holdMedia, listAssetPaths } from './media-in-use';
import { openNativeHelper } from './native-helper-run';
import { openRunnerWindow } from './runner-window';

const CANCEL_GRACE_MS = 2000;

interface ExportJobRuntime extends ExportJobHandle {
  snapshot: ExportJobSnapshot;
  cancelRequested: boolean;
  starter: ExportStarter;
  releaseMedia: ReleaseMedia;
  systemSleep: SleepBlocker;
  run?: EngineRun;
  forceStopTimer?: NodeJS.Timeout;
}

/** The origin of a job: an editor's page, which receives the updates of all jobs, or a share with its own callback. */
interface ExportStarter {
  page?: WebContents;
  onUpdate?: ((snapshot: ExportJobSnapshot) => void) | undefined;
}

interface ExportManagerOptions {
  broadcastUpdate(snapshot: ExportJobSnapshot): void;
  onExportCompleted(snapshot: ExportJobSnapshot): void;
  /** Called when an export ends whose page has closed and can't show the result. */
  onEndWithoutPage(snapshot: ExportJobSnapshot): void;
}

function createFirstSnapshot(jobId: string, request: ExportStartRequest): ExportJobSnapshot {
  const { engine, engineSelectionTelemetry, engineSelectionAudit, outputTarget } = request;
  return {
    jobId,
    stage: 'preparing',
    status: 'running',
    progress: 0,
    message: 'Preparing export...',
    engine,
    ...(engine === 'renderer' && { fallbackReason: request.engineSelectionReason }),
    ...(engineSelectionTelemetry && { engineSelectionTelemetry }),
    ...(engineSelectionAudit && { engineSelectionAudit }),
    architectureVersion: request.scene.architectureVersion,
    outputPath: outputTarget.finalPath,
    tempPath: outputTarget.tempPath,
    durationMs: request.durationMs,
    startedAtMs: Date.now(),
  };
}

/** Manages all running exports until their files are cleaned up. */
export class ExportManager {
  private readonly jobs = new Map<string, ExportJobRuntime>();

  constructor(private readonly options: ExportManagerOptions) {}

  /**
   * Starts an export without waiting for its engine. Failures are reported as updates after this function has returned.
   */
  startJob(request: ExportStartRequest, starter: ExportStarter = {}): { jobId: string } {
    const { tempPath, finalPath } = request.outputTarget;
    // Refuses a second export to the same name, because both would write into the same temporary file.
    if (this.listJobs().some((job) => job.status === 'running' && job.tempPath === tempPath)) {
      throw new Error(`Another export is still writing "${finalPath}". Choose another name, or wait for its end.`);
    }
    // Refuses to replace a video that this export plays, as after an exported video was opened again.
    if (listAssetPaths(request.assetManifest).includes(finalPath)) {
      throw new Error(`"${finalPath}" is used in this project, which would lose it. Choose another name.`);
    }
    const jobId = `export-${timedRandomPrefix()}`;
    const job: ExportJobRuntime = {
      id: jobId,
      request,
      snapshot: createFirstSnapshot(jobId, request),
      cancelRequested: false,
      starter,
      releaseMedia: holdMedia(request.assetManifest),
      systemSleep: new SleepBlocker('prevent-app-suspension'),
      report: (change) => this.reportUpdate(jobId, change),
    };
    this.jobs.set(jobId, job);
    rememberJobFiles(job);
    this.options.broadcastUpdate(job.snapshot);
    for (const line of listEngineSelectionLines(jobId, request)) console.log(line);
    job.run = request.engine === 'native-helper' ? openNativeHelper(job) : openRunnerWindow(job);
    // Comes last, because nothing would end the blocker if the engine couldn't be started.
    job.systemSleep.block();
    return { jobId };
  }

  consumePendingJob(jobId: string): ExportStartRequest | null {
    return this.jobs.get(jobId)?.request ?? null;
  }

  /** Lists all export jobs, newest first. */
  listJobs(asker?: WebContents): ListedExportJob[] {
    return [...this.jobs.values()].reverse().map(({ snapshot, starter: { page } }) => ({
      ...snapshot,
      isOtherWindows: page !== undefined && page !== asker,
    }));
  }

  isRunnerSender(jobId: string, sender: WebContents): boolean {
    const window = this.jobs.get(jobId)?.run?.runnerWindow;
    return isLiveWindow(window) && window.webContents === sender;
  }

  ownsOutput(sender: WebContents, tempPath: string): boolean {
    return [...this.jobs.values()].some(
      ({ id, snapshot }) =>
        snapshot.status === 'running' && snapshot.tempPath === tempPath && this.isRunnerSender(id, sender),
    );
  }

  reportUpdate(jobId: string, change: SnapshotChange): void {
    const job = this.findRunningJob(jobId);
    if (!job) return;
    const { outputPath, tempPath, startedAtMs } = job.snapshot;
    const snapshot = { ...job.snapshot, ...change, outputPath, tempPath, startedAtMs } as ExportJobSnapshot;
    job.snapshot = snapshot;
    // Finishes the job a moment later, because the export window's last report must be answered before the window
    // closes.
    if (isTerminalStatus(snapshot.status)) setTimeout(() => this.finishJob(job));
    this.options.broadcastUpdate(snapshot);
    job.starter.onUpdate?.(snapshot);
    if (snapshot.status === 'completed') this.options.onExportCompleted(snapshot);
    if (isTerminalStatus(snapshot.status) && job.starter.page?.isDestroyed()) this.options.onEndWithoutPage(snapshot);
  }

  cancelJob(jobId: string): void {
    const job = this.findRunningJob(jobId);
    if (!job) return;
    job.cancelRequested = true;
    // Releases the recording's files now. If the user discards the recording, an export engine that ends slowly must
    // not delay that.
    job.releaseMedia(false, true);
    clearTimeout(job.forceStopTimer);
    if (job.run?.requestStop()) job.forceStopTimer = setTimeout(() => job.run?.forceStop(), CANCEL_GRACE_MS);
    else job.report(CANCELLED);
  }

  /** Ends all engines immediately for a quit. The next start deletes the remaining files. */
  stopEveryEngine(): void {
    for (const job of this.jobs.values()) {
      job.cancelRequested = true;
      job.run?.forceStop();
    }
  }

  private findRunningJob(jobId: string): ExportJobRuntime | undefined {
    const job = this.jobs.get(jobId);
    return job && !isTerminalStatus(job.snapshot.status) ? job : undefined;
  }

  private async finishJob(job: ExportJobRuntime): Promise<void> {
    clearTimeout(job.forceStopTimer);
    job.systemSleep.allow();
    this.jobs.delete(job.id);
    await job.run?.release();
    const { status } = job.snapshot;
    job.releaseMedia(status === 'completed', status === 'cancelled');
    await deleteJobFiles(job);
  }
}
