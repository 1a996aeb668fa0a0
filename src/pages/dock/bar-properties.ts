/*
 * Translates the dock's state into the props of the shared bar, and the bar's callbacks into calls
 * on the dock. State fields are passed through as they are, the menu's options are added, and
 * flags such as `canPause` are derived from several fields. The flags are worked out once per
 * call, so the props have to be built again after the state changes. Members of the page bridge
 * that may be absent are called optionally, which lets the same bar work in an ordinary browser.
 */
import { hasPageBridge, offeredBridge } from '#page-services/page-bridge';
import { updateAppPreferences } from '#page-services/preferences/preferences-store';
import { uploadVideo } from '#page-services/window/upload-video';
import type { RecordCaptureDockShellProps } from '#shared/dock-bar/record-capture-dock-shell.tsx';
import { wasPressedByPointer } from '#ui-kit/pointer-presses.ts';
import { dismissCrashReport } from './banners/dock-banners';
import { loadCameraDevices, loadMicrophoneDevices, selectMicrophone } from './dock-devices';
import { isDialogOpen, openAccount, openSettings } from './dock-modals';
import { isCountingDown, showsRecording } from './dock-state';
import type { Dock } from './dock-store';
import { selectCaptureTarget, selectIntent, selectRecordTarget } from './dock-targets';
import { openProject } from './open-project';
import { quietly } from './quietly';
import { cancelCountdown } from './recording/begin-recording';
import { closeDock } from './recording/close-dock';
import { changeDrawingColor, toggleDrawing } from './recording/drawing';
import { selectCamera, warmCameraForPicker } from './recording/media/camera';
import { handleRecord } from './recording/record-action';
import { discardRecording, pauseRecording, restartRecording, resumeRecording } from './recording/recording-controls';
import { takeScreenshot } from './recording/screenshots';
import { stopRecording } from './recording/stop-recording';

/** Returns the callbacks for the options in the bar's menu. */
function settingsOf(dock: Dock) {
  const { state } = dock;
  return {
    // This option and the ones like it below only change the dock's state, and no other call is
    // made here.
    onFpsChange: (fps) => dock.update({ fps }),
    onCountInSecondsChange: (countInSeconds) => dock.update({ countInSeconds }),
    onShowCameraPreviewChange: (showCameraPreviewEnabled) => dock.update({ showCameraPreviewEnabled }),
    onShowDesktopIconsChange: (showDesktopIcons) => dock.update({ showDesktopIcons }),
    onShowAreaGridChange(showAreaGrid) {
      dock.update({ showAreaGrid });
      // The grid is also switched through the bridge, and this step is skipped where the bridge
      // doesn't offer it.
      offeredBridge().setAreaGrid?.(showAreaGrid);
    },
    onRecordingResolutionChange(recordingResolution) {
      dock.update({ recordingResolution });
      // Not awaited: the bar shows the new resolution at once, whether or not the preferences have
      // been saved.
      void quietly(updateAppPreferences({ recordingResolution }));
    },
    onUploadVideo: uploadVideo,
    onOpenProject: openProject,
    onOpenSettings: () => openSettings(dock, true),
    onOpenAccount: () => openAccount(dock, true),
    showSettingsAlert: state.globalShortcutBlocked,
    // Without this member on the bridge, the call yields undefined and nothing opens.
    onOpenCrashReport: () => void quietly(offeredBridge().openCrashReport?.()),
    onDismissCrashReport: () => dismissCrashReport(dock),
  } satisfies Partial<RecordCaptureDockShellProps>;
}

export function barPropertiesOf(dock: Dock): RecordCaptureDockShellProps {
  // Spread first in the object below, so that a later entry of the same name wins over the plain
  // state field.
  const { state } = dock;
  return {
    ...state,
    ...settingsOf(dock),
    // The intent set here decides what the capture mode and the main button do further down.
    onSelectIntent: (intent) => selectIntent(dock, intent),
    onCaptureModeChange(mode) {
      // Ignores a new target during a countdown, which has started with the previous one.
      if (isCountingDown(state)) return;
      // The two intents have separate functions for choosing a target, so the same mode can lead
      // to different steps for a screenshot and a recording.
      if (state.intent === 'capture') selectCaptureTarget(dock, mode);
      else selectRecordTarget(dock, mode);
    },
    captureModeShortcutsEnabled:
      state.view === 'controls' && state.dockOnScreen && state.windowFocused && !isDialogOpen(state),
    onPrimaryAction() {
      // Has to be noted before the action starts, because the pickers it opens take the keyboard
      // only if the press didn't come from a pointer.
      dock.fields.wasStartedByPointer = wasPressedByPointer();
      return state.intent === 'capture' ? takeScreenshot(dock) : handleRecord(dock);
    },
    // The way out of a countdown, during which a change of the capture mode is ignored.
    onCountdownCancel: () => cancelCountdown(dock),

    onSelectedMicIdChange: (id) => selectMicrophone(dock, id),
    onSelectedCameraIdChange: (id) => selectCamera(dock, id),
    // Microphones count as supported until the main process has reported what the recorder can do.
    microphoneSupported:
      !hasPageBridge() || !state.capabilitiesLoaded || state.nativeCaptureCapabilities.sckMicrophoneAvailable,
    loadMicrophoneDevices: () => loadMicrophoneDevices(dock),
    loadCameraDevices: () => loadCameraDevices(dock),
    // Runs when the list of cameras opens, before one has been chosen.
    onCameraPickerOpen: () => warmCameraForPicker(dock),
    // Keeps the picker's visibility in the dock's state, where code outside the bar can read it
    // too.
    onPickerOpenChange: (devicePickerOpen) => dock.update({ devicePickerOpen }),
    microphoneMeterEnabled:
      state.dockOnScreen &&
      state.view === 'controls' &&
      state.intent === 'record' &&
      !isCountingDown(state) &&
      !showsRecording(state),

    // In an ordinary browser, discards the recording, because it can't be saved there.
    onStop: () => void (hasPageBridge() ? stopRecording(dock) : discardRecording(dock)),
    // Whether pausing is possible is worked out separately in `canPause`: a recording with an
    // active backend allows it, but not while it is stopping or a native pause or resume is still
    // pending.
    onPause: () => pauseRecording(dock),
    onResume: () => resumeRecording(dock),
    onRestart: () => restartRecording(dock),
    // The same call that `onStop` makes where there is no page bridge.
    onDiscard: () => discardRecording(dock),
    isPaused: state.dockState === 'paused',
    canPause: state.recordingBackend !== 'idle' && !state.stopping && !state.nativePauseResumePending,
    recordingControlsDisabled: state.pendingRecordingBar || state.stopping,
    // Despite its name, this switches drawing on the screen on and off, and doesn't open an
    // editor.
    onEdit: () => toggleDrawing(dock),
    onDrawingColorChange: (color) => changeDrawingColor(dock, color),
    onClose: () => closeDock(dock),
    // Does nothing where the bridge can't open the library window.
    onOpenLibrary: () => void quietly(offeredBridge().openLibraryWindow?.()),
  };
}
