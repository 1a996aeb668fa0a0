import type { AppPreferences } from '#contracts/application/preferences';
import type { PageRectangle } from '#contracts/base/geometry';
import type { DockIntent } from '#contracts/capture/dock';
import type { NativeCaptureCapabilities } from '#contracts/capture/recording';
import type { CaptureMode } from '#contracts/capture/screenshot';
import type { RecoverySummary } from '#contracts/editing/editor-launch';
import type { DockDeviceOption } from '#shared/dock-bar/devices/device-picker.tsx';
import type { DockView, RecordCaptureDockShellProps } from '#shared/dock-bar/record-capture-dock-shell.tsx';

export type RecordingBackend = 'native-sck' | 'media-recorder';

/** A message about a running or ended recording. */
export interface RecordingNotice {
  title: string;
  message: string;
  /** Buttons of the message. The last one is the default. */
  actions?: { label: string; run: () => void }[];
}

type Settings = Pick<
  RecordCaptureDockShellProps,
  'fps' | 'recordingResolution' | 'countInSeconds' | 'showCameraPreviewEnabled' | 'showDesktopIcons' | 'showAreaGrid'
>;

/** State that the dock displays, only changed with `Dock.update`. */
export interface DockState extends Settings {
  intent: DockIntent;
  view: DockView;
  captureMode: CaptureMode;
  dockState: 'idle' | 'recording' | 'paused';
  recordingBackend: 'idle' | RecordingBackend;
  elapsedMs: number;

  selectedMicId: string | null;
  selectedCameraId: string | null;

  /** Remaining seconds of the countdown, or null if none is running. */
  countdown: number | null;
  /** Whether the screen is being prepared for a recording, or the countdown is running. */
  countdownActive: boolean;
  /** Whether the recording bar is already visible while the recorder is still starting. */
  pendingRecordingBar: boolean;
  stopping: boolean;
  /** Whether the recorder still has to confirm a pause or resume. */
  nativePauseResumePending: boolean;
  isDrawing: boolean;
  drawingColor: string;

  /** Whether the bar changes without animations. */
  instant: boolean;
  /** Whether the bar is fading out before its window closes. */
  dissolving: boolean;
  /** Whether the bar stays invisible until its window is visible. */
  revealPending: boolean;
  areaDrawingActive: boolean;
  /** Stored areas that have a shortcut. */
  areaPresets: PageRectangle[];
  /** Whether a window or display picker has replaced the dock. */
  sourcePickerOpen: boolean;
  /** Whether to take a screenshot as soon as an area is selected. */
  areaCaptureShortcutPending: boolean;

  /** Reason why a recording or screenshot has failed or was saved in another folder. */
  failure: { title: string; message: string } | null;
  recordingNotice: RecordingNotice | null;
  settingsOpen: boolean;
  accountOpen: boolean;
  /** Whether the settings or account dialog was opened from the bar's menu. */
  modalFromDockMenu: boolean;
  settingsInitialCategory: 'general' | 'shortcuts';
  /** Whether another program uses one of the application's global shortcuts. */
  globalShortcutBlocked: boolean;
  devicePickerOpen: boolean;

  appPreferences: AppPreferences | null;
  nativeCaptureCapabilities: NativeCaptureCapabilities;
  /** Whether the recorder's features are loaded, or could not be loaded. */
  capabilitiesLoaded: boolean;
  /**
   * Whether to use the system's recorder. After a failure, the page records by itself until it is reloaded, except with
   * a microphone.
   */
  nativeRecorderEnabled: boolean;
  /** Available microphones, or null while they are loading. */
  prefetchedMicDevices: DockDeviceOption[] | null;
  prefetchedCameraDevices: DockDeviceOption[] | null;
  dockOnScreen: boolean;
  windowFocused: boolean;
  /** Whether the recording bar has the keyboard focus, which the user requests with a shortcut. */
  barHasKeyboardFocus: boolean;

  updateBanner: 'restart-required' | 'updated' | null;
  recoverySummary: RecoverySummary | null;
  crashReportAvailable: boolean;
}

export const isCountingDown = ({ countdownActive, countdown }: Readonly<DockState>): boolean =>
  countdownActive || countdown !== null;

/** Whether a recording is running, paused or starting. */
export const showsRecording = ({ dockState, pendingRecordingBar }: Readonly<DockState>): boolean =>
  dockState !== 'idle' || pendingRecordingBar;

export const initialDockState: DockState = {
  intent: 'record',
  view: 'picker',
  captureMode: 'full-screen',
  dockState: 'idle',
  recordingBackend: 'idle',
  elapsedMs: 0,
  selectedMicId: null,
  selectedCameraId: null,
  fps: 60,
  recordingResolution: '1080p',
  countInSeconds: 3,
  showCameraPreviewEnabled: false,
  showDesktopIcons: true,
  showAreaGrid: true,
  countdown: null,
  countdownActive: false,
  pendingRecordingBar: false,
  stopping: false,
  nativePauseResumePending: false,
  isDrawing: false,
  drawingColor: '#FF0000',
  instant: true,
  dissolving: false,
  revealPending: false,
  areaDrawingActive: false,
  areaPresets: [],
  sourcePickerOpen: false,
  areaCaptureShortcutPending: false,
  failure: null,
  recordingNotice: null,
  settingsOpen: false,
  accountOpen: false,
  modalFromDockMenu: false,
  settingsInitialCategory: 'general',
  globalShortcutBlocked: false,
  devicePickerOpen: false,
  appPreferences: null,
  nativeCaptureCapabilities: { sckAvailable: false, sckMicrophoneAvailable: false },
  capabilitiesLoaded: false,
  nativeRecorderEnabled: false,
  prefetchedMicDevices: null,
  prefetchedCameraDevices: null,
  dockOnScreen: true,
  windowFocused: false,
  barHasKeyboardFocus: false,
  updateBanner: null,
  recoverySummary: null,
  crashReportAvailable: false,
};
