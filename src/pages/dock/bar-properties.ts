import { hasPageBridge, offeredBridge } from '#page-services/page-bridge';
import { updateAppPreferences } from '#page-services/preferences-store';
import type { RecordCaptureDockShellProps } from '#ui-kit/dock-bar/record-capture-dock-shell';
import { dismissCrashReport } from './dock-banners';
import { loadCameraDevices, loadMicrophoneDevices, selectMicrophone } from './dock-devices';
import { hasModals, isDialogOpen, openAccount, openSettings } from './dock-modals';
import type { DockState } from './dock-state';
import type { Dock } from './dock-store';
import { selectCaptureTarget, selectIntent, selectRecordTarget } from './dock-targets';
import { openProject, uploadVideo } from './open-in-editor';
import { quietly } from './quietly';

const isCounting = ({ countdownActive, countdown }: Readonly<DockState>) => countdownActive || countdown !== null;

/** What the bar's options change. */
function settingsOf(dock: Dock) {
  const { state } = dock;
  return {
    onFpsChange: (fps) => dock.update({ fps }),
    onCountInSecondsChange: (countInSeconds) => dock.update({ countInSeconds }),
    onShowCameraPreviewChange: (showCameraPreviewEnabled) => dock.update({ showCameraPreviewEnabled }),
    onShowDesktopIconsChange: (showDesktopIcons) => dock.update({ showDesktopIcons }),
    onShowAreaGridChange(showAreaGrid) {
      dock.update({ showAreaGrid });
      offeredBridge().setAreaGrid?.(showAreaGrid);
    },
    onRecordingResolutionChange(recordingResolution) {
      dock.update({ recordingResolution });
      quietly(updateAppPreferences({ recordingResolution }));
    },
    onUploadVideo: uploadVideo,
    onOpenProject: openProject,
    onOpenSettings: hasModals ? () => openSettings(dock, true) : undefined,
    onOpenAccount: hasModals ? () => openAccount(dock, true) : undefined,
    showSettingsAlert: state.globalShortcutBlocked,
    onOpenCrashReport: () => void quietly(offeredBridge().openCrashReport?.()),
    onDismissCrashReport: () => dismissCrashReport(dock),
  } satisfies Partial<RecordCaptureDockShellProps>;
}

/** Binds the bar to the dock. */
export function barPropertiesOf(dock: Dock): RecordCaptureDockShellProps {
  const { state, recording } = dock;
  return {
    ...state,
    ...settingsOf(dock),
    onSelectIntent: (intent) => selectIntent(dock, intent),
    onCaptureModeChange(mode) {
      // The countdown belongs to the target that it was started with.
      if (isCounting(state)) return;
      if (state.intent === 'capture') selectCaptureTarget(dock, mode);
      else selectRecordTarget(dock, mode);
    },
    captureModeShortcutsEnabled:
      state.view === 'controls' && state.dockOnScreen && state.windowFocused && !isDialogOpen(state),
    onPrimaryAction: () => (state.intent === 'capture' ? recording.takeScreenshot() : recording.handleRecord()),
    onCountdownCancel: recording.cancelCountdown,

    onSelectedMicIdChange: (id) => selectMicrophone(dock, id),
    onSelectedCameraIdChange: recording.selectCamera,
    // Until the main process has answered, nobody is told that it can't.
    microphoneSupported:
      !hasPageBridge() || !state.capabilitiesLoaded || state.nativeCaptureCapabilities.sckMicrophoneAvailable,
    loadMicrophoneDevices: () => loadMicrophoneDevices(dock),
    loadCameraDevices,
    onCameraPickerOpen: recording.warmCameraForPicker,
    onPickerOpenChange: (devicePickerOpen) => dock.update({ devicePickerOpen }),
    microphoneMeterEnabled:
      state.dockOnScreen &&
      state.dockState === 'idle' &&
      state.view === 'controls' &&
      state.intent === 'record' &&
      !state.countdownActive &&
      !state.pendingRecordingBar,

    onStop: recording.stopRecording,
    onPause: recording.pauseRecording,
    onResume: recording.resumeRecording,
    onRestart: recording.restartRecording,
    onDiscard: recording.discardRecording,
    isPaused: state.dockState === 'paused',
    canPause: state.recordingBackend !== 'idle' && !state.stopping && !state.nativePauseResumePending,
    recordingControlsDisabled: state.pendingRecordingBar || state.stopping,
    onEdit: recording.toggleDrawing,
    onDrawingColorChange: recording.changeDrawingColor,
    onClose: recording.closeDock,
    onOpenLibrary: () => void quietly(offeredBridge().openLibraryWindow?.()),
  };
}
