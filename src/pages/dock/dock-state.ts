import type { AppPreferences } from '#contracts/application/preferences';
import type { PageRectangle } from '#contracts/base/geometry';
import type { DockIntent } from '#contracts/capture/dock';
import type { NativeCaptureCapabilities } from '#contracts/capture/recording';
import type { CaptureMode } from '#contracts/capture/screenshot';
import type { RecoverySummary } from '#contracts/editing/editor-launch';
import type { DockDeviceOption } from '#shared/dock-bar/devices/device-picker.tsx';
import type { DockView, RecordCaptureDockShellProps } from '#shared/dock-bar/record-capture-dock-shell.tsx';

export type RecordingBackend = 'native-sck' | 'media-recorder';

/** What a person must know of a recording that has begun. */
export interface RecordingNotice {
  title: string;
  message: string;
  /** What can be done about it, the likeliest last. */
  actions?: { label: string; run: () => void }[];
}

type Settings = Pick<
  RecordCaptureDockShellProps,
  'fps' | 'recordingResolution' | 'countInSeconds' | 'showCameraPreviewEnabled' | 'showDesktopIcons' | 'showAreaGrid'
>;

/** What the dock shows. Whoever changes it makes a new record, through the store. */
export interface DockState extends Settings {
  intent: DockIntent;
  view: DockView;
  captureMode: CaptureMode;
  dockState: 'idle' | 'recording' | 'paused';
  recordingBackend: 'idle' | RecordingBackend;
  elapsedMs: number;

  selectedMicId: string | null;
  selectedCameraId: string | null;

  /** The seconds left, as the countdown shows them. */
  countdown: number | null;
  /** A recording is about to start: the screen is made ready for it, or the countdown runs. */
  countdownActive: boolean;
  /** The bar of a recording whose recorder still starts. */
  pendingRecordingBar: boolean;
  stopping: boolean;
  /** The recorder was asked to pause or resume and has not confirmed it. */
  nativePauseResumePending: boolean;
  isDrawing: boolean;
  drawingColor: string;

  /** Changes of the bar show without their motion. */
  instant: boolean;
  /** The bar fades away before its window closes. */
  dissolving: boolean;
  /** The bar is held invisible until its window is. */
  revealPending: boolean;
  areaDrawingActive: boolean;
  /** The stored areas that have a shortcut. */
  areaPresets: PageRectangle[];
  /** A window or a display is being picked, in place of the dock. */
  sourcePickerOpen: boolean;
  /** The area that is selected next is captured at once. */
  areaCaptureShortcutPending: boolean;

  /** Why nothing was recorded or captured, or why a screenshot isn't in the chosen folder. */
  failure: { title: string; message: string } | null;
  recordingNotice: RecordingNotice | null;
  settingsOpen: boolean;
  accountOpen: boolean;
  /** The open settings or account came from the bar's menu, not from a command. */
  modalFromDockMenu: boolean;
  settingsInitialCategory: 'general' | 'shortcuts';
  /** Another program holds one of the application's shortcuts. */
  globalShortcutBlocked: boolean;
  devicePickerOpen: boolean;

  appPreferences: AppPreferences | null;
  nativeCaptureCapabilities: NativeCaptureCapabilities;
  /** The capabilities are known, or can't be. */
  capabilitiesLoaded: boolean;
  /**
   * The system's recorder is used. After its first failure the page records until it is loaded anew, except with a
   * microphone.
   */
  nativeRecorderEnabled: boolean;
  /** Null until they have been listed. */
  prefetchedMicDevices: DockDeviceOption[] | null;
  prefetchedCameraDevices: DockDeviceOption[] | null;
  dockOnScreen: boolean;
  windowFocused: boolean;
  /** The person has called the bar of a recording, to use it by keys. */
  barTakesKeys: boolean;

  updateBanner: 'restart-required' | 'updated' | null;
  recoverySummary: RecoverySummary | null;
  crashReportAvailable: boolean;
}

export const isCountingDown = ({ countdownActive, countdown }: Readonly<DockState>): boolean =>
  countdownActive || countdown !== null;

/** A recording runs, is paused, or waits for its recorder to start. */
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
  barTakesKeys: false,
  updateBanner: null,
  recoverySummary: null,
  crashReportAvailable: false,
};
