import { getExportManifestRoot, getTempAssetRoot } from '../../shell/files/managed-folders';
import { assertNonEmptyString } from '../../shell/ipc/argument-validators';
import { registerIpc } from '../../shell/ipc/register-ipc';
import type { ShareJobManager } from './share-job-manager';
import { assertStartShareJobRequest } from './share-job-request';
import type { UnseenFailures } from './unseen-failures';

export function registerShareJobs(manager: ShareJobManager, unseenFailures: UnseenFailures): void {
  registerIpc('share:start', async ({ sender }, request) => {
    const roots = { manifestRoot: getExportManifestRoot(), tempAssetRoot: getTempAssetRoot() };
    const job = manager.startJob(await assertStartShareJobRequest(request, roots));
    unseenFailures.leaveTo(sender, job.jobId);
    return job;
  });
  registerIpc('share:list', () => manager.listJobs());
  registerIpc('share:get', (_event, jobId) => manager.getJob(assertNonEmptyString(jobId, 'jobId')));
  registerIpc('share:cancel', (_event, jobId) => manager.cancelJob(assertNonEmptyString(jobId, 'jobId')));
  registerIpc('share:retry', ({ sender }, value) => {
    const jobId = assertNonEmptyString(value, 'jobId');
    unseenFailures.leaveTo(sender, jobId);
    manager.retryJob(jobId);
  });
}
