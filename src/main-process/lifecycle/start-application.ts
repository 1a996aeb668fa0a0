/*
 * Brings the application up once Electron is ready, by running one ordered list of steps. The kind
 * of each step decides what its failure means and whether the next step waits for it. Settings and
 * recovery data come first, then clean-ups, windows and menus, and at last the session and the
 * launch link. Steps share state through `appState` and `services`, so moving one can break a
 * later one. Activations are accepted only after the list has run through.
 */
import { app, screen } from 'electron';
import { appState } from '../app-state';
import { services } from '../services';
import { startCrashReports } from '../shell/diagnostics/crash-reports';
import { registerAppProtocolHandler } from '../shell/files/app-protocol';
import { registerLocalFileProtocolHandlers } from '../shell/files/local-file-protocols';
import { startLocalMediaServer } from '../shell/files/local-media-server';
import { registerManagedAppRoots } from '../shell/files/managed-folders';
import { sendToAllWindows } from '../shell/ipc/register-ipc';
import { acceptActivations, handleActivation } from '../shell/launch/activation';
import { findDeepLink, handleLumarekDeepLink } from '../shell/launch/deep-links';
import { restoreSession } from '../shell/launch/restore-session';
import { buildApplicationMenu } from '../shell/menus/application-menu';
import { refreshStatusMenu } from '../shell/menus/status-menu';
import { loadAppPreferences } from '../shell/preferences/preferences-service';
import { initializeAppUpdater } from '../shell/updates/app-updater';
import { reinforceDockIcon } from '../shell/windows/dock-icon';
import { onMoveToDisplayChange } from '../shell/windows/move-to-display';
import { installPagePermissionHandlers } from '../shell/windows/window-lifecycle';
import { firstWindowSeen, followFirstWindow } from './first-window';
import { background, backgroundSweep, essential, optional, runStartSteps, sweep } from './start-steps';

const CLEAN_UP_INTERVAL_MS = 60 * 60 * 1000;

/**
 * Loads the recovery data and then passes its changes on to all windows and to the status menu.
 */
async function openEditorRecovery(): Promise<void> {
  const { editorRecovery } = services;
  await editorRecovery.initialize();
  // Set only after the initialization has succeeded. If that fails, the flag stays as it was, and
  // neither sweeps nor the quit delete files that unsaved work may need.
  appState.areRecoveryLeasesKnown = true;
  editorRecovery.subscribe(() => {
    sendToAllWindows('editor-recovery:status-changed', editorRecovery.getLatestSummary());
    refreshStatusMenu();
  });
}

/**
 * Kept in a constant because it is used twice: as a step of the start and as a function that the
 * hourly timer calls.
 */
const cleanUpOldExports = backgroundSweep('clean up old exports', () =>
  services.maintenance.sweepStaleExportTempRoots(),
);

/** Cleans up every hour, because the application may run for weeks. */
function startHourlyCleanUp(): void {
  // The first run comes an hour after the start, since the list of steps has already cleaned up
  // once. `unref` keeps the timer from holding the process open.
  setInterval(() => {
    // The catch is needed because nobody awaits this promise. A failure is logged, and the next
    // hour tries again.
    services.derivedMedia
      .evictExpiredCache()
      .catch((error) => console.error('[derived-media] failed to evict expired cache:', error));
    void cleanUpOldExports();
  }, CLEAN_UP_INTERVAL_MS).unref();
}

function followWindowsAndDisplays(): void {
  // Has to run before any window is created, because it listens for the creation of the first one.
  // The step therefore stands before the session is restored.
  followFirstWindow();
  app.on('browser-window-created', () => reinforceDockIcon('browser-window-created'));
  onMoveToDisplayChange(buildApplicationMenu);
  screen.on('display-added', buildApplicationMenu);
  screen.on('display-metrics-changed', () => services.captureDock.handleDisplayChanged());
  screen.on('display-removed', (_event, display) => {
    // The dock learns which display has gone before the menu is rebuilt.
    services.captureDock.handleDisplayRemoved(display);
    buildApplicationMenu();
  });
}

/**
 * Hands each status event of the recorder to three receivers through a single callback. The cursor
 * tracker and the annotations get it before it is broadcast.
 */
function followNativeRecorder(): void {
  services.screenRecorder.setSCKStatusCallback((event) => {
    services.cursorTracker.followRecorder(event);
    services.annotationRecording.followRecorder(event);
    services.screenRecorder.broadcastSCKStatus(event);
  });
}

function servePages(): void {
  registerAppProtocolHandler();
  registerLocalFileProtocolHandlers();
}

/**
 * Covers the link that started this process. Links of later launches arrive through
 * "second-instance" or "open-url" instead.
 */
function answerLaunchLink(): void {
  const link = findDeepLink(process.argv);
  if (link) handleLumarekDeepLink(link);
}

/**
 * Steps of the application's start. Their order matters: for instance, clean-ups need to know which files unsaved work
 * needs.
 */
const steps = [
  essential('load the settings', loadAppPreferences),
  optional('find the work of an earlier version', () => services.maintenance.moveEarlierWork()),
  optional('open editor recovery', openEditorRecovery),
  optional('open the crash reports', startCrashReports),
  optional('open the derived media', () => services.derivedMedia.initialize()),
  optional('open the working folders', registerManagedAppRoots),
  essential('start the media server', startLocalMediaServer),
  sweep('clean up interrupted saves', () => services.maintenance.sweepProjectSaveStaging()),
  optional('clean up interrupted exports', () => services.exports.deleteInterruptedExportFiles()),
  cleanUpOldExports,
  backgroundSweep('clean up old capture manifests', () => services.maintenance.sweepCaptureManifestStore()),
  essential('guard the permissions of pages', installPagePermissionHandlers),
  essential('follow windows and displays', followWindowsAndDisplays),
  optional('open the folder of shared exports', () => services.sharing.ensureShareExportTempRoot()),
  // Starts the updater before the sign-in, so that even a release that can't sign in any more can be updated.
  optional('start the updater', initializeAppUpdater),
  essential('build the menu', buildApplicationMenu),
  optional('show the desktop icons again', () => services.desktopIcons.restoreAfterCrash()),
  optional('follow the screen recorder', followNativeRecorder),
  essential('serve its pages', servePages),
  optional('read the screen permission', () => services.permissions.captureScreenRecordingLaunchStatus()),
  background('restore the session', restoreSession),
  optional('answer the link of this launch', answerLaunchLink),
  backgroundSweep('clean up old recordings', () => services.recordingsFolder.cleanupRecordingsDir()),
  essential('clean up every hour', startHourlyCleanUp),
  background('ask for the native exporter', async () => {
    // Resolves at the latest ten seconds after `followFirstWindow`, even if no window opens. This
    // is a background step, so the start doesn't wait that long.
    await firstWindowSeen;
    await services.exports.getNativeExportCapabilities();
  }),
];

/** Runs all steps of the start, once Electron is ready. */
export async function startApplication(): Promise<void> {
  // False means that the start was given up, for instance because an essential step failed. The
  // application then must not react to activations.
  if (!(await runStartSteps(steps))) return;
  app.on('activate', handleActivation);
  acceptActivations();
}
