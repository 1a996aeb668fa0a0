/*
 * Connects share requests that arrive over IPC to the job manager, and tells the tracker of unseen
 * failures which job a sender is showing.
 */
import { getExportManifestRoot, getTempAssetRoot } from '../../shell/files/managed-folders';
import { assertNonEmptyString } from '../../shell/ipc/argument-validators';
import { registerIpc, registerIpcEvent } from '../../shell/ipc/register-ipc';
import type { ShareJobManager } from './share-job-manager';
import { assertStartShareJobRequest } from './share-job-request';
import type { UnseenFailures } from './unseen-failures';

export function registerShareJobs(manager: ShareJobManager, unseenFailures: UnseenFailures): void {
  registerIpc('share:start', async ({ sender }, request) => {
    const roots = { manifestRoot: getExportManifestRoot(), tempAssetRoot: getTempAssetRoot() };
    const job = manager.startJob(await assertStartShareJobRequest(request, roots));
    // Runs in the same turn as startJob, so the job is set as shown before its background work can
    // fail.
    unseenFailures.setShownJob(sender, job.jobId);
    return job;
  });
  registerIpc('share:list', () => manager.listJobs());
  registerIpc('share:get', (_event, jobId) => manager.getJob(assertNonEmptyString(jobId, 'jobId')));
  // Returns before the service has confirmed the cancellation, which continues in the background.
  registerIpc('share:cancel', (_event, jobId) => manager.cancelJob(assertNonEmptyString(jobId, 'jobId')));
  registerIpc('share:retry', (_event, jobId) => manager.retryJob(assertNonEmptyString(jobId, 'jobId')));
  // Passes on anything but a string as null, instead of rejecting it like the calls above.
  registerIpcEvent('share:job-shown', ({ sender }, jobId) =>
    unseenFailures.setShownJob(sender, typeof jobId === 'string' ? jobId : null),
  );
}
