import { messageOf } from '#contracts/base/message-of';
import { hasShareErrorCode, ShareApiError } from '../service/share-api-error';
import { withOwnerAccessToken } from '../service/share-owner-auth';
import { errorCodeOf, type ShareJobRun } from './share-job-run';

/** Ends the upload session. True when its version had gone live before. */
async function abortUpload({ job, dependencies: { apiClient } }: ShareJobRun): Promise<boolean> {
  const { uploadSessionId, uploadCapabilityToken: token, versionId, intent } = job;
  // A version without a session needed no upload.
  if (!uploadSessionId || !token) return versionId !== null;
  try {
    const { alreadyFinal } = await apiClient.abortUpload(uploadSessionId, token);
    if (!alreadyFinal || intent === 'create') return false;
    return (await apiClient.getUploadSession(uploadSessionId, token)).state === 'promoted';
  } catch (error) {
    if (hasShareErrorCode(error, 'UPLOAD_EXPIRED', 'AUTH_INVALID', 'UPLOAD_SESSION_NOT_FOUND')) return false;
    throw error;
  }
}

/** The abort retires a share that is still pending; this also retires one that went live meanwhile. */
async function deleteCreatedShare(run: ShareJobRun, shareId: string): Promise<void> {
  if (!run.getAccessToken()) throw new ShareApiError('AUTH_REQUIRED', 'Sign in to finish cancelling this share.', 401);
  try {
    await withOwnerAccessToken(run, (token) => run.dependencies.apiClient.deleteSharePermanently(shareId, token));
  } catch (error) {
    if (!hasShareErrorCode(error, 'NOT_FOUND')) throw error;
  }
}

/**
 * Takes back what the job has made on the service. Unless the service confirms that, the job keeps its stage and its
 * wish, and the user or the next launch tries again. It is safe to run twice.
 */
export async function finishCancellation(run: ShareJobRun): Promise<void> {
  const { intent, shareId } = run.job;
  try {
    const isLive = shareId !== null && (await abortUpload(run));
    if (shareId !== null && intent === 'create') await deleteCreatedShare(run, shareId);
    // An existing link that already plays the new version can't go back to the old one.
    const end = isLive && intent === 'update' ? ({ stage: 'ready', uploadProgress: 1 } as const) : null;
    run.stored.write({ stage: 'cancelled', retryable: false, error: null, cancelRequested: false, ...end });
  } catch (error) {
    const message = `Cancellation could not be confirmed by the share service: ${messageOf(error)}`;
    run.stored.write({ retryable: false, cancelRequested: true, error: { code: errorCodeOf(error), message } });
  }
}
