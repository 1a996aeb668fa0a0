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

/**
 * How the application restarts after this quit. "updating" means that the system's updater is about to replace the
 * application.
 */
let restartKind: RestartKind | 'updating' | null = null;

/** Longest time that a quit waits for recordings. The recorder needs some seconds to complete a long one. */
const RECORDING_LIMIT_MS = 10_000;
/**
 * The only wait of this quit for unfinished work, or null before it. Once over, it isn't repeated for a recorder that
 * hangs.
 */
let finalWait: { isOver: boolean } | null = null;

function reportQuit(): void {
  const { account } = services;
  if (account.hasVerifiedActiveSession()) captureAnalyticsEvent(account.getVerifiedUserId(), 'app_quit');
  void shutdownAnalytics();
}

/**
 * Ends transcriptions, except while an editor is open: the user may keep the editor open, and its transcription must
 * not be lost.
 */
function stopTranscripts(): void {
  if (!getPreferredEditorWindow()) void services.transcripts.cancelActiveTranscriptJob();
  services.transcripts.terminateIdleTranscriptWorker();
}

function keepOpenWhileEditorsClose(event: Event): void {
  if (appState.isAppQuitting && getPreferredEditorWindow()) event.preventDefault();
}

/**
 * Keeps all other windows open until the editors have closed. Otherwise, a quit would end exports and recordings
 * although the user may still cancel it in an editor.
 */
function letWindowsWaitForEditors(): void {
  for (const window of BrowserWindow.getAllWindows()) {
    window.off('close', keepOpenWhileEditorsClose);
    window.once('close', keepOpenWhileEditorsClose);
  }
}

/** Prepares the quit. An editor may still cancel the quit, so each step must be revertible. */
function prepareToQuit(): void {
  letWindowsWaitForEditors();
  // Does nothing if the quit is already prepared, because the event repeats after an editor has closed.
  if (appState.isAppQuitting) return;
  appState.isAppQuitting = true;
  finalWait = null;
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
      // Deletes old recordings only if no editor is open, because an editor may still be playing one.
      const isNothingOpen = getPreferredEditorWindow() === null;
      if (appState.areRecoveryLeasesKnown && isNothingOpen) void services.recordingsFolder.cleanupRecordingsDir();
    },
    'show the desktop icons': () => services.desktopIcons.restoreBeforeQuit(),
  });
}

/** Resumes normal operation after a cancelled quit, because the user keeps an editor open. */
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
 * Closes the remaining windows, after which the quit continues. A window that stayed open would block the quit forever,
 * without working shortcuts.
 */
export function continueQuit(): void {
  letWindowsWaitForEditors();
  for (const window of BrowserWindow.getAllWindows()) if (!window.isDestroyed()) window.close();
}

function findReasonAgainstRestart(): { message: string; detail: string } | null {
  if (services.cursorTracker.isTracking) {
    return { message: 'Lumarek is recording.', detail: 'Stop the recording before you restart.' };
  }
  if (services.exports.isExportUnderWay()) {
    return { message: 'Lumarek is exporting a video.', detail: 'Wait for its end, or cancel it, before you restart.' };
  }
  return null;
}

/**
 * Quits and restarts the application, unless an editor cancels the quit. The system is only told at the end, because a
 * request to relaunch can't be withdrawn and would affect a later quit.
 */
export function restart(kind: RestartKind): boolean {
  const reason = findReasonAgainstRestart();
  if (reason) {
    void showMessageBox({ type: 'info', ...reason, buttons: ['OK'] });
    return false;
  }
  restartKind = kind;
  app.quit();
  return true;
}

/** Returns a promise for the end of work that would be lost if the application ended now, or null if there is none. */
function finishWork(): Promise<unknown> | null {
  void services.screenRecorder.finishAbandonedRecording();
  // The recorder may crash before its file is complete if it writes to the pipe of an application that has ended.
  const recordings = services.recordingsFolder.untilWritten();
  // The user was told that viewers lose access immediately, and nothing would change or delete the links later.
  const linkChanges = services.sharing.untilLinksAreChanged();
  if (!recordings) return linkChanges;
  const timeLimit = new Promise((resolve) => setTimeout(resolve, RECORDING_LIMIT_MS).unref());
  return Promise.all([linkChanges, Promise.race([recordings, timeLimit])]);
}

/** Starts to wait for unfinished work, and quits again at its end unless this quit has been cancelled. */
function startFinalWait(): { isOver: boolean } {
  const work = finishWork();
  const wait = { isOver: work === null };
  void work?.then(() => {
    wait.isOver = true;
    if (appState.isAppQuitting && wait === finalWait) app.quit();
  });
  return wait;
}

/** Cancels a quit that still waits for work, because the user has called up the application again. */
function handleNewWindow(): void {
  if (finalWait?.isOver === false) cancelQuit();
}

/**
 * Last step of a quit, when all windows are closed. Another quit may get here while this one waits, for instance if the
 * user quits again or logs out.
 */
function finishQuit(event: Event): void {
  finalWait ??= startFinalWait();
  if (!finalWait.isOver) {
    event.preventDefault();
    return;
  }
  if (restartKind === 'update') {
    // Stops this quit, because the updater quits the application again once it is ready. That quit would be ignored
    // while this one is running.
    event.preventDefault();
    restartKind = 'updating';
    setImmediate(installAppUpdate);
    return;
  }
  if (restartKind === 'relaunch') app.relaunch();
  attemptEach('quit', {
    'stop the exports': () => services.exports.stopEveryEngine(),
    'mark the clean exit': () => crashReportStore.markCleanExitSync(),
    'delete the files of closed editors': () => services.editorRecovery.closeAllActiveCleanlySync(),
  });
}

/** Reopens the application after a failed update, which has closed all windows and removed the shortcuts. */
function resumeAfterFailedUpdate(error: Error): void {
  if (restartKind !== 'updating') return;
  cancelQuit();
  handleActivation();
  void showUpdateError(error.message);
}

export function installQuitHandlers(): void {
  app.on('before-quit', prepareToQuit);
  autoUpdater.on('error', resumeAfterFailedUpdate);
  app.on('will-quit', finishQuit);
  app.on('browser-window-created', handleNewWindow);
  app.on('window-all-closed', () => {
    if (appState.isAppQuitting || !isMac()) app.quit();
  });
}
