import { messageOf } from '#contracts/base/message-of';
import { repeatCall } from '../service/repeat-call';
import { hasShareErrorCode, ShareApiError } from '../service/share-api-error';
import { withOwnerAccessToken } from '../service/share-owner-auth';
import { createOnService, storeCreated } from './publish-phase';
import { isExportMeasured } from './share-job-record';
import { errorCodeOf, type ShareJobRun } from './share-job-run';

/** Repeats a call to the share service until it answers, even though the job was cancelled. */
const untilAnswered = <Result>({ dependencies: { apiClient } }: ShareJobRun, call: () => Promise<Result>) =>
  repeatCall(call, { apiClient });

function callAsOwner<Result>(run: ShareJobRun, call: (token: string) => Promise<Result>): Promise<Result> {
  if (!run.getAccessToken()) throw new ShareApiError('AUTH_REQUIRED', 'Sign in to finish cancelling this share.', 401);
  return untilAnswered(run, () => withOwnerAccessToken(run, call));
}

/**
 * Repeats a call to the share service that wasn't answered, to learn what it has created. The service returns the same
 * result as the first time.
 */
async function findWhatWasCreated(run: ShareJobRun): Promise<void> {
  if (run.job.versionId !== null || !isExportMeasured(run.job)) return;
  try {
    storeCreated(run, await callAsOwner(run, (token) => createOnService(run, token)));
  } catch (error) {
    // Ignores a refusal, which means that nothing was created. The authorization was cancelled, so the service only
    // answers a call that it has already carried out.
    const status = error instanceof ShareApiError ? error.httpStatus : 0;
    if (status < 400 || status >= 500 || status === 401 || status === 429) throw error;
  }
}

/** Ends the upload session. Returns true if the version had already gone live. */
async function abortUpload(run: ShareJobRun): Promise<boolean> {
  const { apiClient } = run.dependencies;
  const { uploadSessionId, uploadCapabilityToken: token, versionId, intent } = run.job;
  // Returns true for a version of the share without an upload session, because it was already uploaded.
  if (!uploadSessionId || !token) return versionId !== null;
  try {
    const { alreadyFinal } = await untilAnswered(run, () => apiClient.abortUpload(uploadSessionId, token));
    if (!alreadyFinal || intent === 'create') return false;
    const { state } = await untilAnswered(run, () => apiClient.getUploadSession(uploadSessionId, token));
    return state === 'promoted';
  } catch (error) {
    if (hasShareErrorCode(error, 'UPLOAD_EXPIRED', 'AUTH_INVALID', 'UPLOAD_SESSION_NOT_FOUND')) return false;
    throw error;
  }
}

/** Deletes a share that may have gone live although it was cancelled. Ending the upload only removes pending ones. */
async function deleteCreatedShare(run: ShareJobRun, shareId: string): Promise<void> {
  try {
    await callAsOwner(run, (token) => run.dependencies.apiClient.deleteSharePermanently(shareId, token));
  } catch (error) {
    if (!hasShareErrorCode(error, 'NOT_FOUND')) throw error;
  }
}

/**
 * Removes everything that a cancelled share has created on the service. If the service refuses, the user or the next
 * launch can try again.
 */
export async function finishCancellation(run: ShareJobRun): Promise<void> {
  try {
    await findWhatWasCreated(run);
    const { intent, shareId } = run.job;
    const isLive = shareId !== null && (await abortUpload(run));
    if (shareId !== null && intent === 'create') await deleteCreatedShare(run, shareId);
    // Marks the update of a share as finished if its link already plays the new version, because the link can't return
    // to the old one.
    const end = isLive && intent === 'update' ? ({ stage: 'ready', uploadProgress: 1 } as const) : null;
    run.stored.write({ stage: 'cancelled', retryable: false, error: null, cancelRequested: false, ...end });
  } catch (error) {
    const message = `Cancellation could not be confirmed by the share service: ${messageOf(error)}`;
    run.stored.write({ retryable: false, cancelRequested: true, error: { code: errorCodeOf(error), message } });
  }
}

/** Removes a failed share. The service is asked first, because the link may be live despite the failure. */
export async function discardFailedShare(run: ShareJobRun): Promise<void> {
  const { intent, shareId, sourceProjectId } = run.job;
  if (intent !== 'create' || shareId === null) return;
  try {
    const { shares } = await callAsOwner(run, (token) =>
      run.dependencies.apiClient.listShares({ sourceProjectId, state: 'pending' }, token),
    );
    // Keeps the share if it is no longer a failed one, because it may have been retried from the library in the
    // meantime.
    if (run.job.stage !== 'failed' || !shares.some(({ id }) => id === shareId)) return;
  } catch (error) {
    return run.warn('could not look for the link of a failed share:', messageOf(error));
  }
  await finishCancellation(run);
}
