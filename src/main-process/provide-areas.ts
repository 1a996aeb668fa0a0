/*
 * Joins the areas of the main process at start-up, in two steps that share one synchronous
 * function. The first puts their objects into the `services` record, through which modules can
 * reach each other without a direct import. The second runs the registrations for the pages'
 * requests, so these find the record already filled. The imports below are evaluated before either
 * step. A module must therefore not read a service of the record in its top-level code, only in
 * functions that run later.
 */
import { account, authStore } from './account/account';
import { registerAuthLock } from './account/auth-lock';
import { registerClientStorage } from './account/client-storage';
import { registerRefreshOwner } from './account/refresh-owner';
import { registerSignInWindow, signIn } from './account/sign-in-window';
import { registerTokenRefresh } from './account/token-refresh';
import { registerRecordingSound } from './capture/desktop/capture-sound';
import { desktopIcons, registerDesktopIcons } from './capture/desktop/desktop-icons';
import { desktopWallpaper, registerDesktopWallpaper } from './capture/desktop/desktop-wallpaper';
import { registerPrimaryDisplay } from './capture/desktop/primary-display';
import { windowBounds } from './capture/desktop/window-bounds';
import { captureDock, registerCaptureDock } from './capture/dock/capture-dock';
import { permissions, registerPermissionsGate } from './capture/permissions/permissions-gate';
import { registerRecordingAccess } from './capture/permissions/recording-access';
import { annotationRecording, registerAnnotationRecording } from './capture/recording/annotation-recording';
import { cameraPreview, registerCameraPreview } from './capture/recording/camera-preview';
import { cursorTracker, registerCursorTracking } from './capture/recording/cursor-tracking';
import { drawOverlay, registerDrawOverlay } from './capture/recording/draw-overlay';
import { registerNativeRecording, screenRecorder } from './capture/recording/native-recording';
import { registerRecordingStreams } from './capture/recording/recording-streams';
import { recordingsFolder } from './capture/recording/recordings-folder';
import { areaFreeze, registerAreaFreeze } from './capture/screenshot/area-freeze';
import { capturePreview } from './capture/screenshot/preview-card';
import { registerCapturePreview } from './capture/screenshot/preview-card-actions';
import { registerScreenshots } from './capture/screenshot/take-screenshot';
import { registerTextRecognition } from './capture/screenshot/text-recognition';
import { areaSelection } from './capture/selection/area-selection';
import { registerAreaSelection } from './capture/selection/area-selection-channels';
import { pickers, registerPickers } from './capture/selection/pickers';
import { globalShortcuts, registerGlobalShortcutChannels } from './capture/shortcuts/global-shortcuts';
import { createCaptureEditorWindow, getOpenCapture, registerCaptureEditor } from './editing/capture-editor';
import { derivedMedia } from './editing/derived-media';
import { editorRecovery } from './editing/editor-recovery';
import { openProjectBundle } from './editing/project-bundle';
import { registerRecordingEditor } from './editing/recording-editor';
import { maintenance } from './editing/sweeps';
import { transcripts } from './editing/transcripts';
import { registerExportDestination } from './export/export-destination';
import { registerExportManifests } from './export/export-manifests';
import { registerExportOutputs } from './export/export-output';
import { exports } from './export/exports';
import { registerFileStore } from './export/file-store';
import { registerDefaultPaths } from './library/default-paths';
import { registerExportNotification } from './library/export-notification';
import { createLibraryWindow, registerLibraryWindow } from './library/library-window';
import { pinnedItems } from './library/pinned-items';
import { receipts } from './library/receipts';
import { savedProjects } from './library/saved-projects';
import { provideServices } from './services';
import { sharing } from './sharing/sharing';
import { registerAnalyticsChannels } from './shell/analytics/page-analytics';
import { registerCrashReportChannels } from './shell/diagnostics/crash-reports';
import { registerErrorLogChannel } from './shell/diagnostics/error-log';
import { registerPerformanceChannels } from './shell/diagnostics/performance-diagnostics';
import { registerFileDialogHandlers } from './shell/files/file-dialogs';
import { registerMediaServerHandlers } from './shell/files/local-media-server';
import { refuseUnansweredRequests } from './shell/ipc/register-ipc';
import { registerShellUtilityHandlers } from './shell/menus/shell-utilities';
import { registerPreferencesService } from './shell/preferences/preferences-service';
import { registerPresetCacheService } from './shell/preferences/preset-cache-service';
import { shell } from './shell/shell';
import { registerAppUpdateChannels } from './shell/updates/app-updater';
import { registerWindowShown } from './shell/windows/window-shown';
import { registerWindowSources } from './shell/windows/window-sources';

/** Fills the record of services and answers the pages. */
export function provideAreas(): void {
  // The entries are copied with `Object.assign`, which is shallow: a later call adds new names,
  // but a second `editorWindows` would replace this whole object instead of merging with it. The
  // parameter is a `Partial`, so the compiler doesn't report a forgotten service. It shows up only
  // when something reads it, for example `services.exports`, and the proxy throws an error with
  // that name.
  provideServices({
    account,
    annotationRecording,
    areaFreeze,
    areaSelection,
    cameraPreview,
    capturePreview,
    captureDock,
    cursorTracker,
    derivedMedia,
    desktopIcons,
    desktopWallpaper,
    drawOverlay,
    editorRecovery,
    editorWindows: {
      openProjectBundle,
      createCaptureEditorWindow,
      createLibraryWindow,
      // There are no recovery sessions yet.
      continueRecoverySession: async () => false,
      // A getter, because the open capture changes while the application runs. A plain property
      // would keep the value from start-up. It survives the copying since it sits inside
      // `editorWindows`, which is copied by reference; directly in the record, `Object.assign`
      // would read it once and store the result.
      get captureManifestPath() {
        // Without an open capture, `?.` gives undefined, which becomes null here, so callers have
        // a single empty value to check.
        return getOpenCapture()?.manifestPath ?? null;
      },
    },
    exports,
    globalShortcuts,
    maintenance,
    permissions,
    pickers,
    pinnedItems,
    receipts,
    recordingsFolder,
    savedProjects,
    screenRecorder,
    sharing,
    shell,
    signIn,
    transcripts,
    windowBounds,
  });

  // From here on nothing is awaited or caught: an exception in one registration skips all that
  // follow, including the last call. Electron's `ipcMain.handle` also throws for a channel that
  // already has a handler, so run this function once per process.
  registerPreferencesService();
  registerPresetCacheService();
  registerAnalyticsChannels();
  registerErrorLogChannel();
  registerCrashReportChannels();
  registerPerformanceChannels();
  registerAppUpdateChannels();
  registerMediaServerHandlers();
  registerFileDialogHandlers();
  registerShellUtilityHandlers();
  registerWindowShown();
  registerWindowSources();
  registerScreenshots();
  registerAreaFreeze();
  // The area selection keeps its service object in `area-selection` and its registration in
  // `area-selection-channels`. The preview card below is split in the same way.
  registerAreaSelection();
  registerPickers();
  registerCapturePreview();
  registerTextRecognition();
  registerRecordingSound();
  registerDesktopIcons();
  registerDesktopWallpaper();
  registerCaptureDock();
  registerGlobalShortcutChannels();
  // Several modules appear in both steps, as this one does: `permissions` serves the main process,
  // and the registration serves the pages. A new area may need an entry in either step or in both.
  registerPermissionsGate();
  registerRecordingAccess();
  registerCameraPreview();
  registerNativeRecording();
  registerRecordingStreams();
  registerPrimaryDisplay();
  registerCursorTracking();
  registerDrawOverlay();
  registerAnnotationRecording();
  // `derivedMedia`, `editorRecovery` and `transcripts` from the same folder have no registration
  // in this list; they are only provided as services.
  registerRecordingEditor();
  registerCaptureEditor();
  registerDefaultPaths();
  registerExportNotification();
  registerExportDestination();
  registerExportManifests();
  registerExportOutputs();
  registerFileStore();
  registerLibraryWindow();
  registerSignInWindow();
  registerAuthLock();
  registerRefreshOwner();
  registerTokenRefresh();
  // Takes the store and the account as arguments, whereas the other registrations are called
  // without any.
  registerClientStorage(authStore, account);
  // Keep this last and add new registrations above it, so that it runs when the handlers of all
  // areas are in place.
  refuseUnansweredRequests();
}
