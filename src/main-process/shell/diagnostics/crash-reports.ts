import { dialog } from 'electron';
import type { CrashReportStatus } from '#contracts/application/diagnostics';
import type { EditorKind } from '#contracts/editing/editor-launch';
import { registerIpc, sendToAllWindows } from '../ipc/register-ipc';
import { isDockWindowSender } from '../ipc/sender-windows';
import { showInFront } from '../windows/show-in-front';
import type { CrashContext } from './crash-report-package';
import { CrashReportStore } from './crash-report-store';
import { latestGpuFeatureStatus } from './gpu-diagnostics';
import { getRecentLocalDiagnostics } from './local-diagnostics';

export const crashReportStore = new CrashReportStore();

async function describeProcess(): Promise<Pick<CrashContext, 'memory' | 'diagnostics'>> {
  const { rss, heapTotal, heapUsed, external } = process.memoryUsage();
  return { memory: { rss, heapTotal, heapUsed, external }, diagnostics: await getRecentLocalDiagnostics() };
}

const broadcastCrashReportStatus = () => sendToAllWindows('crash-report:status-changed', crashReportStore.getStatus());

/** Prepares crash reports, and creates one if the previous run has crashed. Must be called before any editor opens. */
export async function startCrashReports(): Promise<void> {
  crashReportStore.subscribe(broadcastCrashReportStatus);
  await crashReportStore.initialize(async () => ({
    reason: 'previous-run-ended-unexpectedly',
    ...(await describeProcess()),
  }));
}

/** Creates a crash report for an editor whose page process has crashed. Never rejects. */
export async function createCrashReportForRenderer(
  editorKind: EditorKind,
  reason: string,
  exitCode: number,
): Promise<void> {
  try {
    await crashReportStore.create({
      crashKind: 'renderer',
      editorKind,
      reason,
      exitCode,
      ...(latestGpuFeatureStatus && { gpu: latestGpuFeatureStatus }),
      ...(await describeProcess()),
    });
  } catch (error) {
    console.warn('[crash-report] Failed to create local report:', error);
  }
}

async function openCrashReportDialog(): Promise<void> {
  if (!crashReportStore.getStatus().available) return;
  // Gives the dialog no parent window, because it would otherwise be attached to the small dock.
  const { response } = await dialog.showMessageBox({
    type: 'info',
    title: 'Crash Report',
    message: 'Save a crash report',
    detail:
      'Contains technical crash details and may include a small native dump with fragments of app memory. Lumarek does not deliberately include media, transcripts, project files, account details, or file paths. Share the saved file if support asks for it.',
    buttons: ['Save Copy…', 'Cancel'],
    defaultId: 0,
    cancelId: 1,
  });
  if (response !== 0) return;
  const { canceled, filePath } = await dialog.showSaveDialog({
    defaultPath: `Lumarek Crash Report ${new Date().toISOString().slice(0, 10)}.json.gz`,
    filters: [{ name: 'Gzip', extensions: ['gz'] }],
  });
  if (!canceled && filePath) await crashReportStore.saveCopy(filePath);
}

/** Handles requests for the crash report. Only the dock gets its status; other pages are told that there is none. */
export function registerCrashReportChannels(): void {
  registerIpc('crash-report:get-status', ({ sender }): CrashReportStatus => {
    return isDockWindowSender(sender) ? crashReportStore.getStatus() : { available: false };
  });
  registerIpc('crash-report:open', async ({ sender }) => {
    if (!isDockWindowSender(sender)) return false;
    await showInFront(openCrashReportDialog);
    return true;
  });
  registerIpc('crash-report:dismiss', async ({ sender }) => {
    if (!isDockWindowSender(sender)) return false;
    await crashReportStore.dismiss();
    return true;
  });
}
