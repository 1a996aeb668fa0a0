import type { WebContents } from 'electron';
import { messageOf } from '#contracts/base/message-of';
import { appState } from '../app-state';
import { sendToPage } from '../shell/ipc/register-ipc';
import { getAppUrl, getExportBridgeScriptPath } from '../shell/windows/window-lifecycle';
import { CANCELLED, type EngineRun, type ExportJobHandle, failed } from './export-job';
import { closeWindowWithDevToolsGrace, createHiddenExportWindow, shouldOpenDevTools } from './hidden-export-window';

function forwardConsole(page: WebContents): void {
  page.on('console-message', ({ level, message, sourceId, lineNumber }) => {
    const print = level === 'error' ? console.error : level === 'warning' ? console.warn : console.log;
    print(`[export-runner${sourceId ? ` ${sourceId}:${lineNumber}` : ''}] ${message}`);
  });
}

/** Runs a job in a hidden page, which requests its data and reports its progress. */
export function openRunnerWindow(job: ExportJobHandle): EngineRun {
  const window = createHiddenExportWindow(getExportBridgeScriptPath());
  const page = window.webContents;
  const reportLoss = () => {
    // Treats the export as cancelled during a quit, which closes its window after the last editor.
    const isCancelled = job.cancelRequested || appState.isAppQuitting;
    job.report(isCancelled ? CANCELLED : failed('Export runner window closed unexpectedly.'));
  };

  forwardConsole(page);
  if (shouldOpenDevTools()) page.openDevTools({ mode: 'detach' });
  window.on('closed', reportLoss);
  page.on('render-process-gone', reportLoss);
  window
    .loadURL(getAppUrl('/export-runner', { jobId: job.id }))
    .catch((error) => job.report(failed('Failed to start export runner.', messageOf(error))));

  return {
    runnerWindow: window,
    requestStop() {
      // Doesn't ask a page that is still loading to stop. It would miss the request, but has not written any files
      // either.
      if (window.isDestroyed() || page.isLoading()) return false;
      sendToPage(page, 'export:job-cancel', { jobId: job.id });
      return true;
    },
    forceStop() {
      if (!window.isDestroyed()) window.destroy();
    },
    release: async () => closeWindowWithDevToolsGrace(window),
  };
}
