import { account, authStore } from './account/account';
import { registerAuthLock } from './account/auth-lock';
import { registerClientStorage } from './account/client-storage';
import { registerRefreshOwner } from './account/refresh-owner';
import { registerSignInWindow, signIn } from './account/sign-in-window';
import { registerTokenRefresh } from './account/token-refresh';
import { annotationRecording, registerAnnotationRecording } from './capture/annotation-recording';
import { areaFreeze, registerAreaFreeze } from './capture/area-freeze';
import { areaSelection } from './capture/area-selection';
import { registerAreaSelection } from './capture/area-selection-channels';
import { cameraPreview, registerCameraPreview } from './capture/camera-preview';
import { captureDock, registerCaptureDock } from './capture/capture-dock';
import { registerRecordingSound } from './capture/capture-sound';
import { cursorTracker, registerCursorTracking } from './capture/cursor-tracking';
import { desktopIcons, registerDesktopIcons } from './capture/desktop-icons';
import { desktopWallpaper, registerDesktopWallpaper } from './capture/desktop-wallpaper';
import { drawOverlay, registerDrawOverlay } from './capture/draw-overlay';
import { globalShortcuts, registerGlobalShortcutChannels } from './capture/global-shortcuts';
import { registerNativeRecording, screenRecorder } from './capture/native-recording';
import { permissions, registerPermissionsGate } from './capture/permissions-gate';
import { pickers, registerPickers } from './capture/pickers';
import { capturePreview } from './capture/preview-card';
import { registerCapturePreview } from './capture/preview-card-actions';
import { registerPrimaryDisplay } from './capture/primary-display';
import { registerRecordingAccess } from './capture/recording-access';
import { registerRecordingStreams } from './capture/recording-streams';
import { recordingsFolder } from './capture/recordings-folder';
import { registerScreenshots } from './capture/take-screenshot';
import { registerTextRecognition } from './capture/text-recognition';
import { windowBounds } from './capture/window-bounds';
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
import { registerAppUpdateChannels } from './shell/app-updater';
import { registerCrashReportChannels } from './shell/crash-reports';
import { registerErrorLogChannel } from './shell/error-log';
import { registerFileDialogHandlers } from './shell/file-dialogs';
import { registerMediaServerHandlers } from './shell/local-media-server';
import { registerAnalyticsChannels } from './shell/page-analytics';
import { registerPerformanceChannels } from './shell/performance-diagnostics';
import { registerPreferencesService } from './shell/preferences-service';
import { registerPresetCacheService } from './shell/preset-cache-service';
import { refuseUnansweredRequests } from './shell/register-ipc';
import { shell } from './shell/shell';
import { registerShellUtilityHandlers } from './shell/shell-utilities';
import { registerWindowShown } from './shell/window-shown';
import { registerWindowSources } from './shell/window-sources';

/** Fills the record of services and answers the pages. */
export function provideAreas(): void {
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
      get captureManifestPath() {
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
  registerAreaSelection();
  registerPickers();
  registerCapturePreview();
  registerTextRecognition();
  registerRecordingSound();
  registerDesktopIcons();
  registerDesktopWallpaper();
  registerCaptureDock();
  registerGlobalShortcutChannels();
  registerPermissionsGate();
  registerRecordingAccess();
  registerCameraPreview();
  registerNativeRecording();
  registerRecordingStreams();
  registerPrimaryDisplay();
  registerCursorTracking();
  registerDrawOverlay();
  registerAnnotationRecording();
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
  registerClientStorage(authStore, account);
  refuseUnansweredRequests();
}
