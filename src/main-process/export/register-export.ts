/*
 * Creates an export manager and shares it between two kinds of callers: main-process code, which
 * reaches it through the services, and pages, which reach it through messages. Both therefore work
 * with the same jobs. The manager reports back through the callbacks given here, which tell the
 * windows, record a receipt and announce exports that ended without a page.
 */
import { provideServices, services } from '../services';
import { sendToAllWindows } from '../shell/ipc/register-ipc';
import { registerExportDestination } from './export-destination';
import { ExportManager } from './export-manager';
import { registerExportManifests } from './export-manifests';
import { registerExportOutputs } from './export-output';
import { recordExportReceipt } from './export-receipt';
import { isExportPreparedByPage, isExportUnderWay, registerExportPreparation } from './export-under-way';
import { registerFileStore } from './file-store';
import { deleteInterruptedExportFiles, discardRequest } from './job-files';
import { holdMedia, isBeingExported, isExportUnfinished, untilExported } from './media-in-use';
import { getNativeExportCapabilities } from './native-capabilities';
import { registerExportJobs } from './register-export-jobs';

/** Registers the services and message channels for exports. */
export function registerExport(): void {
  const manager = new ExportManager({
    broadcastUpdate: (snapshot) => sendToAllWindows('export:job-update', snapshot),
    onExportCompleted: recordExportReceipt,
    // Looks up the notifications when an export ends, not now, so they may be provided after this
    // function has run.
    onEndWithoutPage: (snapshot) => services.notifications.announceExport(snapshot),
  });
  provideServices({
    exports: {
      // Jobs started here have a listener for updates where those from a page have that page.
      startJob: (request, onUpdate) => manager.startJob(request, { onUpdate }),
      cancelJob: (jobId) => manager.cancelJob(jobId),
      discardRequest,
      holdMedia,
      isBeingExported,
      isExportUnfinished,
      isExportUnderWay,
      isExportPreparedByPage,
      untilExported,
      // The manager's methods are wrapped in functions, because passing them on directly would
      // lose their `this`.
      ownsOutput: (sender, temporaryPath) => manager.ownsOutput(sender, temporaryPath),
      stopEveryEngine: () => manager.stopEveryEngine(),
      deleteInterruptedExportFiles,
      getNativeExportCapabilities,
    },
  });
  registerExportDestination();
  registerExportJobs(manager);
  registerExportPreparation();
  registerExportManifests();
  registerExportOutputs();
  registerFileStore();
}
