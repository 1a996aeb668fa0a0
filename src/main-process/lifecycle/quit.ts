import { app, autoUpdater, BrowserWindow, type Event, globalShortcut } from 'electron';
import { appState } from '../app-state';
import { isMac } from '../platform';
import { services } from '../services';
import {
  captureAnalyticsEvent,
  initializeAnalyticsForVerifiedSession,
  shutdownAnalytics,
} from '../shell/analytics/analytics';
import { attemptEach } from '../shell/attempt';
import { crashReportStore } from '../shell/diagnostics/crash-reports';
import { handleActivation } from '../shell/launch/activation';
import { recordDownloadedUpdateForNextLaunch, stopAppUpdater } from '../shell/updates/app-updater';
import { getPreferredEditorWindow } from '../shell/windows/active-editor-window';
import { pushUpdateStatusToDock, stopPushingUpdateStatusToDock } from './boot';

/** The system's updater ends the application itself, and starts the new release, once every window has closed. */
let isRestartingForUpdate = false;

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
    'unregister the shortcuts': () => globalShortcut.unregisterAll(),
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
  isRestartingForUpdate = false;
  if (!services.account.hasVerifiedActiveSession()) return;
  attemptEach('cancelled quit', {
    'open analytics': initializeAnalyticsForVerifiedSession,
    'follow the updater': pushUpdateStatusToDock,
    'register the shortcuts': () => {
      services.globalShortcuts.registerDockGlobalShortcuts();
      services.captureDock.resumeShortcuts();
    },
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

/** Every window has closed, so the quit can't be called off any more. The process ends right after this. */
function finishQuit(): void {
  attemptEach('quit', {
    'finish the recording': () => void services.screenRecorder.finishAbandonedRecording(),
    'stop the exports': () => services.exports.stopEveryEngine(),
    'mark the clean exit': () => crashReportStore.markCleanExitSync(),
    'close the recovery sessions': () => services.editorRecovery.closeAllActiveCleanlySync(),
  });
}

/** The new release can't be started. Every window has closed for it, and the shortcuts are gone. */
function goOnWithoutUpdate(): void {
  if (!isRestartingForUpdate) return;
  cancelQuit();
  handleActivation();
}

export function installQuitHandlers(): void {
  app.on('before-quit', prepareToQuit);
  // This quit closes the windows first, and is announced to the application only afterwards.
  autoUpdater.on('before-quit-for-update', () => {
    isRestartingForUpdate = true;
    prepareToQuit();
  });
  autoUpdater.on('error', goOnWithoutUpdate);
  app.on('will-quit', finishQuit);
  app.on('window-all-closed', () => {
    if (isRestartingForUpdate) return;
    if (appState.isAppQuitting || !isMac()) app.quit();
  });
}
