/*
 * Sets up everything for screenshots and recordings in one call. It first hands the service
 * objects of the capture modules to the shared services, then lets each feature register itself.
 * Nothing is returned or awaited, and an error thrown by one step keeps the later ones from
 * running.
 */
import { provideServices } from '../services';
import { registerRecordingSound } from './desktop/capture-sound';
import { desktopIcons, registerDesktopIcons } from './desktop/desktop-icons';
import { desktopWallpaper, registerDesktopWallpaper } from './desktop/desktop-wallpaper';
import { registerPrimaryDisplay } from './desktop/primary-display';
import { captureDock, registerCaptureDock } from './dock/capture-dock';
import { permissions, registerPermissionsGate } from './permissions/permissions-gate';
import { registerRecordingAccess } from './permissions/recording-access';
import { annotationRecording, registerAnnotationRecording } from './recording/annotation-recording';
import { registerCameraPreview } from './recording/camera-preview';
import { cursorTracker, registerCursorTracking } from './recording/cursor-tracking';
import { drawOverlay, registerDrawOverlay } from './recording/draw-overlay';
import { registerNativeRecording, screenRecorder } from './recording/native-recording';
import { registerRecordingStreams } from './recording/recording-streams';
import { recordingsFolder } from './recording/recordings-folder';
import { registerAreaFreeze } from './screenshot/area-freeze';
import { capturePreview } from './screenshot/preview-card';
import { registerCapturePreview } from './screenshot/preview-card-actions';
import { registerScreenshots } from './screenshot/take-screenshot';
import { registerTextRecognition } from './screenshot/text-recognition';
import { registerAreaSelection } from './selection/area-selection-channels';
import { registerPickers } from './selection/pickers';
import { globalShortcuts, registerGlobalShortcutChannels } from './shortcuts/global-shortcuts';

/** Registers the services and message channels for screenshots and recordings. */
export function registerCapture(): void {
  // Comes before the registrations, so that code they set up can already reach these objects
  // through the shared services. The shorthand makes each import's name the key of its service, so
  // renaming an import here would also change the key.
  provideServices({
    annotationRecording,
    capturePreview,
    captureDock,
    cursorTracker,
    desktopIcons,
    desktopWallpaper,
    drawOverlay,
    globalShortcuts,
    permissions,
    recordingsFolder,
    screenRecorder,
  });
  // Some modules, such as the one for the dock, supply both a service above and a registration
  // here. A new feature of that kind needs an entry in both places.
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
}
