import { messageOf } from '#contracts/base/message-of';
import { repeatCall } from '../service/repeat-call';
import { hasShareErrorCode, ShareApiError } from '../service/share-api-error';
import { withOwnerAccessToken } from '../service/share-owner-auth';
import { createOnService, storeCreated } from './publish-phase';
import { isExportMeasured } from './share-job-record';
import { errorCodeOf, type ShareJobRun } from './share-job-run';

/** The run's signal has been aborted by now: only an answer of the service ends these calls. */
const untilAnswered = <Result>({ dependencies: { apiClient } }: ShareJobRun, call: () => Promise<Result>) =>
  repeatCall(call, { apiClient });

function callAsOwner<Result>(run: ShareJobRun, call: (token: string) => Promise<Result>): Promise<Result> {
  if (!run.getAccessToken()) throw new ShareApiError('AUTH_REQUIRED', 'Sign in to finish cancelling this share.', 401);
  return untilAnswered(run, () => withOwnerAccessToken(run, call));
}

/** The call that makes a share may have been carried out without an answer. Repeated, it tells what it has made. */
async function findWhatWasCreated(run: ShareJobRun): Promise<void> {
  if (run.job.versionId !== null || !isExportMeasured(run.job)) return;
  try {
    storeCreated(run, await callAsOwner(run, (token) => createOnService(run, token)));
  } catch (error) {
    // The authorization has been cancelled, so the service refuses a call that it hears for the first time.
    const status = error instanceof ShareApiError ? error.httpStatus : 0;
    if (status < 400 || status >= 500 || status === 401 || status === 429) throw error;
  }
}

/** Ends the upload session. True when its version had gone live before. */
async function abortUpload(run: ShareJobRun): Promise<boolean> {
  const { apiClient } = run.dependencies;
  const { uploadSessionId, uploadCapabilityToken: token, versionId, intent } = run.job;
  // A version without a session needed no upload.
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

/** The abort retires a share that is still pending; this also retires one that went live meanwhile. */
async function deleteCreatedShare(run: ShareJobRun, shareId: string): Promise<void> {
  try {
    await callAsOwner(run, (token) => run.dependencies.apiClient.deleteSharePermanently(shareId, token));
  } catch (error) {
    if (!hasShareErrorCode(error, 'NOT_FOUND')) throw error;
  }
}

/**
 * Takes back what the job has made on the service, however long that is away. If the service refuses, the job keeps its
 * stage and its wish, and the user or the next launch tries again. It is safe to run twice.
 */
export async function finishCancellation(run: ShareJobRun): Promise<void> {
  try {
    await findWhatWasCreated(run);
    const { intent, shareId } = run.job;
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

/** Gives up a share that has failed. The service is asked first, since the link of a job may be live in spite of that. */
export async function discardFailedShare(run: ShareJobRun): Promise<void> {
  const { intent, shareId, sourceProjectId } = run.job;
  if (intent !== 'create' || shareId === null) return;
  try {
    const { shares } = await callAsOwner(run, (token) =>
      run.dependencies.apiClient.listShares({ sourceProjectId, state: 'pending' }, token),
    );
    // The library may have retried it meanwhile.
    if (run.job.stage !== 'failed' || !shares.some(({ id }) => id === shareId)) return;
  } catch (error) {
    return run.warn('could not look for the link of a failed share:', messageOf(error));
  }
  await finishCancellation(run);
}
