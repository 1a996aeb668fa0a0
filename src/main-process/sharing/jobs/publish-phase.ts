import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { messageOf } from '#contracts/base/message-of';
import type { CreatedUploadSession, CreateShareResult } from '#contracts/sharing/share-service';
import { UnreachableError } from '../../unreachable-error';
import { isSuccess, putToStorage } from '../service/put-to-storage';
import { hasShareErrorCode, invalidAnswer } from '../service/share-api-error';
import { runMultipartUpload } from '../service/share-multipart-uploader';
import type { ShareJobRecord } from './share-job-record';
import type { ShareJobRun } from './share-job-run';

const UPLOAD_EXPIRY_RETRY_LIMIT = 3;
const VALIDATION_CHECK_MS = 2000;

const sessionFields = ({ uploadSessionId, capabilityToken, snapshot }: CreatedUploadSession) =>
  ({
    uploadSessionId,
    uploadCapabilityToken: capabilityToken,
    uploadSessionSnapshot: snapshot,
    replacementSessionIdempotencyKey: null,
    completedParts: [],
  }) satisfies Partial<ShareJobRecord>;

/** Uploads the thumbnail, if there is one. Errors are ignored, because the share works without it. */
async function uploadThumbnailIfPresent(run: ShareJobRun, url: string): Promise<void> {
  const { localThumbnailPath } = run.job;
  if (!localThumbnailPath) return;
  try {
    const bytes = await readFile(localThumbnailPath);
    const headers = { 'Content-Type': 'image/jpeg' };
    const { statusCode } = await putToStorage(url, bytes, run.storageUpload, headers);
    if (isSuccess(statusCode)) run.advance({ thumbnailUploaded: true });
    else run.warn(`thumbnail upload responded with status ${statusCode}.`);
  } catch (error) {
    if (!run.signal.aborted) run.warn('thumbnail upload failed:', messageOf(error));
  }
}

/**
 * Creates a share, or a new version of one, on the share service. The service returns the same result for a repeated
 * call.
 */
export function createOnService(run: ShareJobRun, token: string): Promise<CreateShareResult> {
  const { apiClient } = run.dependencies;
  const { idempotencyKey, authorizationId, title, expiryDays, commentsMode, exportFingerprint } = run.job;
  const { targetShareId, sourceProjectId, visibility, allowedEmails, outputMetadata: output } = run.job;
  if (!output || !authorizationId) throw new Error('Missing export output metadata.');
  const draft = { idempotencyKey, authorizationId, title, expiryDays, commentsMode, exportFingerprint, output };
  return targetShareId
    ? apiClient.createVersion(targetShareId, draft, token)
    : apiClient.createShare({ ...draft, sourceProjectId, visibility, allowedEmails }, token);
}

/** Stores the ids of what the share service has created. After a cancellation, they tell what must be removed. */
export function storeCreated(run: ShareJobRun, created: CreateShareResult): void {
  const { shareId, versionId, publicUrl } = created;
  run.stored.write({
    ...{ shareId, versionId, publicUrl },
    ...(created.state === 'uploading' && sessionFields(created.uploadSession)),
    ...(created.state === 'uploading' && !run.signal.aborted && { stage: 'uploading' }),
  });
}

/**
 * Asks the service to validate the video and publish it. With a long video, this takes longer than an answer may, so
 * the result is read from the upload session. That also confirms an answer that reports success.
 */
async function completeUpload(run: ShareJobRun, uploadSessionId: string, capabilityToken: string): Promise<void> {
  const { apiClient } = run.dependencies;
  const { completionIdempotencyKey: idempotencyKey, completedParts: parts } = run.job;
  let failure: unknown = invalidAnswer(200);
  try {
    await run.withAccessToken((token) =>
      apiClient.completeUpload(uploadSessionId, { idempotencyKey, parts }, capabilityToken, token),
    );
  } catch (error) {
    if (!(error instanceof UnreachableError)) throw error;
    failure = error;
  }
  for (;;) {
    const { state } = await run.repeatCall(() => apiClient.getUploadSession(uploadSessionId, capabilityToken));
    if (state === 'promoted') return;
    if (state !== 'validating') throw failure;
    await sleep(VALIDATION_CHECK_MS, undefined, { signal: run.signal });
  }
}

/** Uploads missing parts, and then lets the service validate and publish the video. */
async function uploadAndComplete(run: ShareJobRun): Promise<void> {
  const { apiClient } = run.dependencies;
  const { uploadSessionId, uploadCapabilityToken: capabilityToken, localVideoPath: localFilePath } = run.job;
  if (!uploadSessionId || !capabilityToken || !localFilePath) throw new Error('Missing upload session state.');

  run.signal.throwIfAborted();
  const session = await run.repeatCall(() => apiClient.getUploadSession(uploadSessionId, capabilityToken));
  if (session.state === 'promoted') return;
  if (session.state !== 'validating' && session.state !== 'failed') {
    const completedParts = await runMultipartUpload(
      { ...session, fileSizeBytes: session.expectedSizeBytes, uploadSessionId, capabilityToken, localFilePath },
      {
        apiClient,
        ...run.storageUpload,
        onProgress: ({ uploadedBytes, totalBytes }) =>
          run.persistProgress({ uploadProgress: uploadedBytes / totalBytes }),
      },
    );
    run.advance({ stage: 'validating', uploadProgress: 1, completedParts });
  } else {
    run.advance({ stage: 'validating', uploadProgress: 1 });
  }
  await run.repeatCall(() => completeUpload(run, uploadSessionId, capabilityToken));
}

async function replaceUploadSession(run: ShareJobRun, shareId: string, versionId: string): Promise<void> {
  // Stores the key before the request, so that the request can be repeated with the same key after a quit.
  const idempotencyKey = run.job.replacementSessionIdempotencyKey ?? randomUUID();
  run.advance({ stage: 'uploading', replacementSessionIdempotencyKey: idempotencyKey });
  const { apiClient } = run.dependencies;
  const session = await run.repeatCall(() =>
    run.withAccessToken((token) => apiClient.replaceUploadSession(shareId, versionId, { idempotencyKey }, token)),
  );
  run.advance(sessionFields(session));
  await uploadThumbnailIfPresent(run, session.thumbnailUploadUrl);
}

async function uploadWithReplacements(run: ShareJobRun): Promise<void> {
  for (let replacements = 0; ; replacements++) {
    try {
      return await uploadAndComplete(run);
    } catch (error) {
      const { shareId, versionId } = run.job;
      const hasExpired = hasShareErrorCode(error, 'UPLOAD_EXPIRED', 'AUTH_INVALID', 'UPLOAD_SESSION_NOT_FOUND');
      if (!hasExpired || replacements === UPLOAD_EXPIRY_RETRY_LIMIT || !shareId || !versionId) throw error;
      await replaceUploadSession(run, shareId, versionId);
    }
  }
}

/** Uploads and publishes a share whose video is finished, until the link is live. */
export async function runPublishPhase(run: ShareJobRun): Promise<void> {
  if (!run.job.uploadSessionId) {
    const created = await run.repeatCall(() => run.withAccessToken((token) => createOnService(run, token)));
    storeCreated(run, created);
    if (created.state === 'uploading') await uploadThumbnailIfPresent(run, created.uploadSession.thumbnailUploadUrl);
  }
  const needsUpload = run.job.uploadSessionId !== null;
  if (needsUpload) await uploadWithReplacements(run);
  run.signal.throwIfAborted();
  run.trackCreatedShareUsage();
  run.advance({ stage: 'ready', retryable: false, error: null, ...(needsUpload && { uploadProgress: 1 }) });
}
