/*
 * Connects the export messages of pages to the given manager. A start request is checked against
 * the app's export folders, then against the files that other editors need, and reaches the
 * manager together with the page that sent it. The messages with which a runner fetches its job
 * and reports progress must come from the page that runs that job.
 */
import type { WebContents } from 'electron';
import { isJsonObject } from '#contracts/base/json';
import { services } from '../services';
import { getExportManifestRoot, getTempAssetRoot } from '../shell/files/managed-folders';
import { assertNonEmptyString } from '../shell/ipc/argument-validators';
import { registerIpc } from '../shell/ipc/register-ipc';
import type { ExportManager } from './export-manager';
import { assertExportStartRequest } from './export-request';
import { getNativeExportCapabilities } from './native-capabilities';

export function registerExportJobs(manager: ExportManager): void {
  function assertJobOfRunner(jobId: unknown, sender: WebContents): string {
    // The id comes from a page as an unknown value, so its type is tested before the manager
    // compares the sender.
    if (typeof jobId === 'string' && manager.isRunnerSender(jobId, sender)) return jobId;
    throw new Error('Export job does not belong to this runner.');
  }

  registerIpc('export:get-capabilities', getNativeExportCapabilities);
  registerIpc('export:start', async ({ sender: page }, request) => {
    const roots = { manifestRoot: getExportManifestRoot(), tempAssetRoot: getTempAssetRoot() };
    const trusted = await assertExportStartRequest(request, roots);
    const { finalPath } = trusted.outputTarget;
    // Refuses to replace a video that is open in another editor, whose source would change.
    if (await services.editorRecovery.isNeededByOthers(page.id, finalPath)) {
      throw new Error(`"${finalPath}" is used in another project, which would lose it. Choose another name.`);
    }
    return manager.startJob(trusted, { page });
  });
  registerIpc('export:cancel', (_event, jobId) => manager.cancelJob(assertNonEmptyString(jobId, 'jobId')));
  registerIpc('export:list-jobs', ({ sender }) => manager.listJobs(sender));
  registerIpc(
    'export:consume-pending-job',
    ({ sender }, jobId) => manager.consumePendingJob(assertJobOfRunner(jobId, sender))!,
  );
  registerIpc('export:report-update', ({ sender }, value) => {
    // A value that isn't an object becomes an empty one. Its missing job id then fails the check
    // below, so a malformed message is refused with the same error as a foreign one.
    const update = isJsonObject(value) ? value : {};
    manager.reportUpdate(assertJobOfRunner(update.jobId, sender), update);
  });
}
