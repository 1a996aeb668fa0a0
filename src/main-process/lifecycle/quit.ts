import { app, autoUpdater, BrowserWindow, type Event } from 'electron';
import { appState } from '../app-state';
import { isMac } from '../platform';
import { type RestartKind, services } from '../services';
import {
  captureAnalyticsEvent,
  initializeAnalyticsForVerifiedSession,
  shutdownAnalytics,
} from '../shell/analytics/analytics';
import { attemptEach } from '../shell/attempt';
import { crashReportStore } from '../shell/diagnostics/crash-reports';
import { globalKeys } from '../shell/global-keys';
import { handleActivation } from '../shell/launch/activation';
import { installAppUpdate, recordDownloadedUpdateForNextLaunch, stopAppUpdater } from '../shell/updates/app-updater';
import { showUpdateError } from '../shell/updates/update-dialogs';
import { getPreferredEditorWindow } from '../shell/windows/active-editor-window';
import { showMessageBox } from '../shell/windows/show-message-box';
import { pushUpdateStatusToDock, stopPushingUpdateStatusToDock } from './boot';

/** How this quit starts the application again. "updating" is the time in which the system's updater takes over. */
let restartKind: RestartKind | 'updating' | null = null;

function reportQuit(): void {
  const { account } = services;
  if (account.hasVerifiedActiveSession()) captureAnalyticsEvent(account.getVerifiedUserId(), 'app_quit');
  void shutdownAnalytics();
}

/** A transcription ends with its editor, which may stay open and would have lost it without a word. */
function stopTranscripts(): void {
  if (!getPreferredEditorWindow()) void services.transcripts.cancelActiveTranscriptJob();
  services.transcripts.terminateIdleTranscriptWorker();
}

function stayWhileAnEditorIsAsked(event: Event): void {
  if (appState.isAppQuitting && getPreferredEditorWindow()) event.preventDefault();
}

/**
 * A quit closes all windows at once, and an export or a recording would end with its window although the user may still
 * call the quit off in an editor. They close after the last editor, in `continueQuit`.
 */
function letWindowsWaitForEditors(): void {
  for (const window of BrowserWindow.getAllWindows()) {
    window.off('close', stayWhileAnEditorIsAsked);
    window.once('close', stayWhileAnEditorIsAsked);
  }
}

/** What runs here may still be called off by an editor: `cancelQuit` takes it up again. */
function prepareToQuit(): void {
  letWindowsWaitForEditors();
  // The quit goes on by itself once an editor that had to be asked has closed.
  if (appState.isAppQuitting) return;
  appState.isAppQuitting = true;
  attemptEach('quit', {
    'report the quit': reportQuit,
    'record the downloaded update': recordDownloadedUpdateForNextLaunch,
    'stop the updater': () => {
      stopPushingUpdateStatusToDock();
      stopAppUpdater();
    },
    'give the shortcuts back': () => globalKeys.suspend(),
    'stop transcripts': stopTranscripts,
    'clean the recordings folder': () => {
      // An editor may stay open, and goes on playing its recording, however old that is.
      const isNothingOpen = getPreferredEditorWindow() === null;
      if (appState.areRecoveryLeasesKnown && isNothingOpen) void services.recordingsFolder.cleanupRecordingsDir();
    },
    'show the desktop icons': () => services.desktopIcons.restoreBeforeQuit(),
  });
}

/** The user keeps an editor open: the application goes on as before the quit. */
export function cancelQuit(): void {
  if (!appState.isAppQuitting) return;
  appState.isAppQuitting = false;
  restartKind = null;
  globalKeys.resume();
  if (!services.account.hasVerifiedActiveSession()) return;
  attemptEach('cancelled quit', {
    'open analytics': initializeAnalyticsForVerifiedSession,
    'follow the updater': pushUpdateStatusToDock,
    'hide the desktop icons again': () => services.desktopIcons.resumeAfterQuit(),
  });
}

/**
 * The quit goes on when the last window has closed. One that has waited for the editors, or was opened meanwhile, would
 * hold it up for good, and leave an application without shortcuts.
 */
export function continueQuit(): void {
  letWindowsWaitForEditors();
  for (const window of BrowserWindow.getAllWindows()) if (!window.isDestroyed()) window.close();
}

function findReasonToStay(): { message: string; detail: string } | null {
  if (services.cursorTracker.isTracking) {
    return { message: 'Lumarek is recording.', detail: 'Stop the recording before you restart.' };
  }
  if (services.exports.isExportUnderWay()) {
    return { message: 'Lumarek is exporting a video.', detail: 'Wait for its end, or cancel it, before you restart.' };
  }
  return null;
}

/**
 * Quits, and starts the application again if no editor calls that off. The system is told only at the end: what it was
 * asked for stays with it, and would restart the application at another quit.
 */
export function restart(kind: RestartKind): boolean {
  const reason = findReasonToStay();
  if (reason) {
    void showMessageBox({ type: 'info', ...reason, buttons: ['OK'] });
    return false;
  }
  restartKind = kind;
  app.quit();
  return true;
}

/** Goes on with the quit afterwards, unless the user calls the application up again: any window calls the quit off. */
async function quitAfter(work: Promise<unknown>): Promise<void> {
  app.once('browser-window-created', cancelQuit);
  await work;
  app.off('browser-window-created', cancelQuit);
  if (appState.isAppQuitting) app.quit();
}

/** Every window has closed, so the quit can't be called off any more. The process ends right after this. */
function finishQuit(event: Event): void {
  const deletions = services.sharing.untilLinksAreDeleted();
  if (deletions) {
    // The user was told that they stop working at once, and nothing would delete them later.
    event.preventDefault();
    void quitAfter(deletions);
    return;
  }
  if (restartKind === 'update') {
    // The updater quits once more when it is ready to replace the application. Until this quit has ended, that would
    // be ignored.
    event.preventDefault();
    restartKind = 'updating';
    setImmediate(installAppUpdate);
    return;
  }
  if (restartKind === 'relaunch') app.relaunch();
  attemptEach('quit', {
    'finish the recording': () => void services.screenRecorder.finishAbandonedRecording(),
    'stop the exports': () => services.exports.stopEveryEngine(),
    'mark the clean exit': () => crashReportStore.markCleanExitSync(),
    'close the recovery sessions': () => services.editorRecovery.closeAllActiveCleanlySync(),
  });
}

/** The new release can't be started. Every window has closed for it, and the shortcuts are gone. */
function goOnWithoutUpdate(error: Error): void {
  if (restartKind !== 'updating') return;
  cancelQuit();
  handleActivation();
  void showUpdateError(error.message);
}

export function installQuitHandlers(): void {
  app.on('before-quit', prepareToQuit);
  autoUpdater.on('error', goOnWithoutUpdate);
  app.on('will-quit', finishQuit);
  app.on('window-all-closed', () => {
    if (appState.isAppQuitting || !isMac()) app.quit();
  });
}
