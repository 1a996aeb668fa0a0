import { getExportManifestRoot, getTempAssetRoot } from '../../shell/files/managed-folders';
import { assertNonEmptyString } from '../../shell/ipc/argument-validators';
import { registerIpc } from '../../shell/ipc/register-ipc';
import type { ShareJobManager } from './share-job-manager';
import { assertStartShareJobRequest } from './share-job-request';

export function registerShareJobs(manager: ShareJobManager): void {
  registerIpc('share:start', async (_event, request) => {
    const roots = { manifestRoot: getExportManifestRoot(), tempAssetRoot: getTempAssetRoot() };
    return manager.startJob(await assertStartShareJobRequest(request, roots));
  });
  registerIpc('share:list', () => manager.listJobs());
  registerIpc('share:get', (_event, jobId) => manager.getJob(assertNonEmptyString(jobId, 'jobId')));
  registerIpc('share:cancel', (_event, jobId) => manager.cancelJob(assertNonEmptyString(jobId, 'jobId')));
  registerIpc('share:retry', (_event, jobId) => manager.retryJob(assertNonEmptyString(jobId, 'jobId')));
}
