import { account } from './account/account';
import { registerSignInWindow, signIn } from './account/sign-in-window';
import { annotationRecording, registerAnnotationRecording } from './capture/annotation-recording';
import { cameraPreview, registerCameraPreview } from './capture/camera-preview';
import { capture } from './capture/capture';
import { captureDock, registerCaptureDock } from './capture/capture-dock';
import { cursorTracker, registerCursorTracking } from './capture/cursor-tracking';
import { desktopIcons } from './capture/desktop-icons';
import { drawOverlay, registerDrawOverlay } from './capture/draw-overlay';
import { globalShortcuts, registerGlobalShortcutChannels } from './capture/global-shortcuts';
import { registerNativeRecording, screenRecorder } from './capture/native-recording';
import { permissions, registerPermissionsGate } from './capture/permissions-gate';
import { registerPrimaryDisplay } from './capture/primary-display';
import { registerRecordingAccess } from './capture/recording-access';
import { registerRecordingStreams } from './capture/recording-streams';
import { recordingsFolder } from './capture/recordings-folder';
import { windowBounds } from './capture/window-bounds';
import { derivedMedia } from './editing/derived-media';
import { editorRecovery } from './editing/editor-recovery';
import { registerEditorWindows } from './editing/editor-windows';
import { openProjectBundle } from './editing/project-bundle';
import { maintenance } from './editing/sweeps';
import { transcripts } from './editing/transcripts';
import { exports } from './export/exports';
import { createLibraryWindow } from './library/library-window';
import { receipts } from './library/receipts';
import { provideServices } from './services';
import { sharing } from './sharing/sharing';
import { registerTokenRefresh } from './sharing/token-refresh';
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
    // Neither an area nor a window can be selected on the screen yet.
    areaSelection: { isAreaSelectionShown: false, parkAreaSelectionWindow() {}, cancelAreaSelection() {} },
    cameraPreview,
    capture,
    captureDock,
    cursorTracker,
    derivedMedia,
    desktopIcons,
    drawOverlay,
    editorRecovery,
    editorWindows: {
      openProjectBundle,
      createLibraryWindow,
      // There are no recovery sessions yet, and captures have no manifest.
      continueRecoverySession: async () => false,
      captureManifestPath: null,
    },
    exports,
    globalShortcuts,
    maintenance,
    permissions,
    pickers: {
      isWindowPickerShown: false,
      isDisplayPickerShown: false,
      closeWindowSelectionOverlay() {},
      cancelWindowSelection() {},
      cancelDisplaySelection() {},
    },
    receipts,
    recordingsFolder,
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
  registerEditorWindows();
  registerSignInWindow();
  registerTokenRefresh();
  refuseUnansweredRequests();
}
