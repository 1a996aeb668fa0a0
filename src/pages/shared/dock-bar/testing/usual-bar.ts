import type { RecordCaptureDockShellProps } from '../record-capture-dock-shell';

const nothing = () => {};

/** The bar of a person who has chosen nothing yet. */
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
