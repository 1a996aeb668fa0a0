import type { RecordCaptureDockShellProps } from '../record-capture-dock-shell';

const nothing = () => {};

/** Props of the bar with the default settings. */
export const usualBar: RecordCaptureDockShellProps = {
  view: 'controls',
  intent: 'record',
  captureMode: 'full-screen',
  onCaptureModeChange: nothing,
  onPrimaryAction: async () => {},
  onClose: nothing,
  onOpenLibrary: nothing,
  selectedCameraId: null,
  onSelectedCameraIdChange: nothing,
  selectedMicId: null,
  onSelectedMicIdChange: nothing,
  microphoneSupported: true,
  loadCameraDevices: async () => [],
  loadMicrophoneDevices: async () => [],
  fps: 60,
  recordingResolution: '1080p',
  countInSeconds: 3,
  showCameraPreviewEnabled: false,
  showDesktopIcons: true,
  showAreaGrid: true,
  onFpsChange: nothing,
  onRecordingResolutionChange: nothing,
  onCountInSecondsChange: nothing,
  onShowCameraPreviewChange: nothing,
  onShowDesktopIconsChange: nothing,
  onShowAreaGridChange: nothing,
  onUploadVideo: nothing,
  onOpenProject: nothing,
  onOpenSettings: nothing,
  onOpenAccount: nothing,
  onDrawingColorChange: nothing,
};
