import { randomUUID } from 'node:crypto';
import {
  isTerminalShareJobStage,
  type ShareJobSnapshot,
  type StartShareJobRequest,
} from '#contracts/sharing/share-job';
import type { CompletedUploadPart, ShareOutputMetadata, UploadSessionSnapshot } from '#contracts/sharing/share-service';

type ExportInput = 'manifestPath' | 'assetManifest' | 'qualityPlan' | 'output' | 'croppedSize';
type ShareOptions = Omit<StartShareJobRequest, ExportInput>;

/** A share job as it is stored, with everything needed to continue after a restart. Times are in ISO 8601. */
export interface ShareJobRecord extends ShareOptions, Omit<ShareJobSnapshot, 'updatedAt' | 'isCancelling'> {
  /** Id of the account that started the job. Other accounts don't see it, and their tokens aren't used for it. */
  ownerId: string | null;
  /**
   * True once the user has cancelled the share. Stored, so that the next launch continues the cancellation and not the
   * upload.
   */
  cancelRequested: boolean;
  /** True if the share last changed while somebody else was signed in. Its owner is notified after the next sign-in. */
  isUnheard: boolean;
  idempotencyKey: string;
  completionIdempotencyKey: string;
  /** Key of a request for a new upload session that hasn't been answered yet. */
  replacementSessionIdempotencyKey: string | null;
  lastRetryableFailureAtIso: string | null;
  shareUsageTrackedAtIso: string | null;
  authorizationId?: string;
  authorizationExpiresAt?: string;
  exportManagerJobId: string | null;
  localVideoPath: string | null;
  localThumbnailPath: string | null;
  thumbnailUploaded: boolean;
  /** Properties of the exported video. The checksum is empty until the export is finished. */
  outputMetadata: ShareOutputMetadata | null;
  versionId: string | null;
  uploadSessionId: string | null;
  /** Secret token for the upload, which must never leave the main process. */
  uploadCapabilityToken: string | null;
  uploadSessionSnapshot: UploadSessionSnapshot | null;
  completedParts: CompletedUploadPart[];
  createdAtIso: string;
  updatedAtIso: string;
}

export function createShareJobRecord(request: StartShareJobRequest, ownerId: string): ShareJobRecord {
  const { manifestPath: _path, assetManifest: _assets, qualityPlan: _plan, ...rest } = request;
  const { output: _output, croppedSize: _size, ...options } = rest;
  const now = new Date().toISOString();
  return {
    ...options,
    jobId: randomUUID(),
    ownerId,
    cancelRequested: false,
    isUnheard: false,
    idempotencyKey: randomUUID(),
    completionIdempotencyKey: randomUUID(),
    replacementSessionIdempotencyKey: null,
    lastRetryableFailureAtIso: null,
    shareUsageTrackedAtIso: null,
    stage: 'preparing',
    exportProgress: 0,
    uploadProgress: 0,
    retryable: false,
    error: null,
    exportManagerJobId: null,
    localVideoPath: null,
    localThumbnailPath: null,
    thumbnailUploaded: false,
    outputMetadata: null,
    shareId: null,
    versionId: null,
    publicUrl: null,
    uploadSessionId: null,
    uploadCapabilityToken: null,
    uploadSessionSnapshot: null,
    completedParts: [],
    createdAtIso: now,
    updatedAtIso: now,
  };
}

/** Adds fields that stored shares of older versions lack. */
export const withRecordDefaults = (stored: Partial<ShareJobRecord>) =>
  ({
    ownerId: null,
    cancelRequested: false,
    isUnheard: false,
    idempotencyKey: randomUUID(),
    completionIdempotencyKey: randomUUID(),
    commentsMode: 'disabled',
    visibility: 'public',
    allowedEmails: [],
    thumbnailUploaded: false,
    shareUsageTrackedAtIso: null,
    ...stored,
  }) as ShareJobRecord;

/** Returns the fields that pages may see, without tokens, keys and paths. */
export function toPublicSnapshot(record: ShareJobRecord): ShareJobSnapshot {
  const { jobId, shareId, targetShareId, sourceProjectId, title, visibility, expiryDays, commentsMode, publicUrl } =
    record;
  const { stage, exportProgress, uploadProgress, retryable, error, updatedAtIso: updatedAt } = record;
  const link = { shareId, targetShareId, sourceProjectId, title, visibility, expiryDays, commentsMode, publicUrl };
  const isCancelling = record.cancelRequested && !isTerminalShareJobStage(stage);
  return { jobId, ...link, stage, isCancelling, exportProgress, uploadProgress, retryable, error, updatedAt };
}

export const isExportMeasured = ({ localVideoPath, outputMetadata }: ShareJobRecord) =>
  Boolean(localVideoPath && outputMetadata?.checksumSha256);

/** Whether the share may still need its exported video. */
export const needsLocalFiles = ({ stage, retryable }: ShareJobRecord) =>
  stage !== 'ready' && stage !== 'cancelled' && (stage !== 'failed' || retryable);
