import { messageOf } from '#contracts/base/message-of';
import type { ExportJobSnapshot, ExportStartRequest } from '#contracts/export/export-job';
import type { ShareVisibility } from '#contracts/sharing/share-job';
import type { ThumbnailResult } from '../../export/video-thumbnail';
import type { ReleaseMedia } from '../../services';
import type { ShareThumbnailCache } from '../library/share-thumbnail-cache';
import type { OpenRequest, StorageUpload } from '../service/put-to-storage';
import { pauseAfter, repeatCall } from '../service/repeat-call';
import type { ShareApiClient } from '../service/share-api-client';
import { ShareApiError } from '../service/share-api-error';
import { type ShareOwner, withOwnerAccessToken } from '../service/share-owner-auth';
import type { ShareExportPaths } from './share-export-paths';
import type { ShareJobRecord } from './share-job-record';

const PROGRESS_PERSIST_THROTTLE_MS = 500;
const MAX_REFRESH_ATTEMPTS = 5;

export interface ShareJobDependencies {
  apiClient: ShareApiClient;
  owner: ShareOwner;
  thumbnailCache: Pick<ShareThumbnailCache, 'putFile'>;
  exports: {
    /** Starts an export. `onUpdate` is called for every snapshot after the first. */
    startJob(request: ExportStartRequest, onUpdate: (snapshot: ExportJobSnapshot) => void): { jobId: string };
    cancelJob(jobId: string): void;
    /** Deletes the manifest and the temporary files of an export that was requested but never started. */
    discardRequest(request: ExportStartRequest): Promise<void>;
    /** Protects the media files of a planned export from deletion, and the recording until the export has succeeded. */
    holdMedia(assetManifest: unknown): ReleaseMedia;
  };
  extractThumbnail(videoPath: string, thumbnailPath: string): Promise<ThumbnailResult>;
  resolveExportPaths(jobId: string): ShareExportPaths;
  /** Reports a created share. If this throws, the event is sent at the next launch. */
  trackShareCreationUsage(visibility: ShareVisibility): void;
  openRequest: OpenRequest;
}

class ShareJobCancelledError extends Error {
  constructor() {
    super('Share job was cancelled.');
  }
}

/**
 * Access to the stored share. Fields are read and written individually, so that no step overwrites changes made during
 * its `await`.
 */
interface StoredShareJob {
  read(): ShareJobRecord;
  write(change: Partial<ShareJobRecord>): void;
}

export const errorCodeOf = (error: unknown) => (error instanceof ShareApiError ? error.code : 'INTERNAL_ERROR');

/** One attempt to finish a share job. */
export class ShareJobRun {
  private readonly cancellation = new AbortController();
  private lastProgressPersistMs = 0;
  /** Called at the end of the attempt, with whether the link is live. */
  markEnded = (_isPublished: boolean) => {};
  /** Resolves at the end of the attempt to publish the video, with true if its link is live. */
  readonly isPublished = new Promise<boolean>((resolve) => {
    this.markEnded = resolve;
  });

  constructor(
    readonly dependencies: ShareJobDependencies,
    readonly stored: StoredShareJob,
  ) {}

  get job(): ShareJobRecord {
    return this.stored.read();
  }

  get signal(): AbortSignal {
    return this.cancellation.signal;
  }

  get storageUpload(): StorageUpload {
    return { openRequest: this.dependencies.openRequest, signal: this.signal };
  }

  /** Stops the attempt: every step ends at its next write. */
  stop(): void {
    this.cancellation.abort(new ShareJobCancelledError());
  }

  /** Stores the result of a share's step. Throws if the share was cancelled, which ends the remaining steps. */
  advance(change: Partial<ShareJobRecord>): void {
    this.signal.throwIfAborted();
    this.stored.write(change);
  }

  /** Stores progress. Most updates are skipped, because each write encrypts the whole store. */
  persistProgress(change: Pick<Partial<ShareJobRecord>, 'exportProgress' | 'uploadProgress'>): void {
    if (this.signal.aborted || Date.now() - this.lastProgressPersistMs < PROGRESS_PERSIST_THROTTLE_MS) return;
    this.lastProgressPersistMs = Date.now();
    this.stored.write(change);
  }

  fail(code: string, message: string, retryable: boolean): void {
    if (this.signal.aborted) return;
    const retry = retryable && { lastRetryableFailureAtIso: new Date().toISOString() };
    this.stored.write({ stage: 'failed', retryable, error: { code, message }, ...retry });
  }

  isOwnerSignedIn = (): boolean => this.dependencies.owner.getOwnerId() === this.job.ownerId;

  /** Returns the owner's access token, or null while another account is signed in. */
  getAccessToken = (): string | null => (this.isOwnerSignedIn() ? this.dependencies.owner.getAccessToken() : null);

  /**
   * Refreshes the session once the backend is available. After an outage, the share service may answer earlier, and a
   * failed refresh would sign the owner out.
   */
  requestRefresh = async (): Promise<boolean> => {
    for (let attempt = 1; attempt <= MAX_REFRESH_ATTEMPTS && this.isOwnerSignedIn(); attempt += 1) {
      if (await this.dependencies.owner.requestRefresh()) return true;
      await pauseAfter(attempt);
    }
    return false;
  };

  /** Calls the share service, and repeats the call after an outage. Only for calls that can safely be made twice. */
  repeatCall<Result>(call: () => Promise<Result>): Promise<Result> {
    return repeatCall(call, { apiClient: this.dependencies.apiClient, signal: this.signal });
  }

  /**
   * Calls the share service with the owner's access token. While a page refreshes the session, the job is shown as
   * waiting.
   */
  withAccessToken<Result>(call: (accessToken: string) => Promise<Result>): Promise<Result> {
    this.signal.throwIfAborted();
    const { stage } = this.job;
    const hooks = {
      getAccessToken: this.getAccessToken,
      requestRefresh: this.requestRefresh,
      onTokenExpired: () => this.advance({ stage: 'awaiting_auth', retryable: true }),
      onRefreshed: () => this.advance({ stage, retryable: false }),
    };
    return withOwnerAccessToken(hooks, call);
  }

  /** Cancels the authorization. If this fails, it expires by itself. */
  releaseAuthorization(authorizationId = this.job.authorizationId): void {
    const token = this.getAccessToken();
    if (!authorizationId || !token) return;
    this.dependencies.apiClient
      .cancelAuthorization(authorizationId, token)
      .catch(() => console.warn('[share-job] authorization cancellation unavailable; deadline retained.'));
  }

  trackCreatedShareUsage(): void {
    const { intent, shareUsageTrackedAtIso, visibility } = this.job;
    if (intent !== 'create' || shareUsageTrackedAtIso !== null || !this.isOwnerSignedIn()) return;
    try {
      this.dependencies.trackShareCreationUsage(visibility);
      this.stored.write({ shareUsageTrackedAtIso: new Date().toISOString() });
    } catch (error) {
      this.warn('share usage counters could not be updated:', messageOf(error));
    }
  }

  warn(text: string, ...details: unknown[]): void {
    console.warn(`[share-job][${this.job.jobId}] ${text}`, ...details);
  }
}
