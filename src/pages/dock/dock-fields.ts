import type { GlobalRectangle } from '#contracts/base/geometry';
import type { DisplayArea } from '#contracts/capture/area-selection';
import type { CursorPoint } from '#contracts/capture/cursor-data';
import type { DisplaySelection } from '#contracts/capture/screen-sources';
import type { CaptureMode } from '#contracts/capture/screenshot';
import { createLatestWins, type LatestWins } from '#page-services/latest-wins';
import type { HiddenVideo } from './recording/media/hidden-video';
import type { ScreenMediaRecorder } from './recording/media/screen-media-recorder';
import type { RecordingFinish } from './recording/recording-finish';
import type { PerformanceRun, RecordingPreflight, RecordingStartRequest } from './recording-start';

type Timer = ReturnType<typeof setTimeout>;

/** A camera that is opened before a recording, because this takes time. */
export interface WarmCamera {
  deviceId: string;
  /** Resolves with the camera's stream, or with null if the camera isn't needed any more. */
  opened: Promise<MediaStream | null>;
  /** The camera's stream, or null until the first frame has arrived. */
  stream: MediaStream | null;
  /** Time of the camera's first frame on the clock of `performance.now()`. */
  readyAtMs: number;
  /** Plays the stream, since the browser suspends a camera whose video isn't shown anywhere. */
  viewer: HiddenVideo | null;
}

/** Fields for the target of recordings and screenshots. */
interface TargetFields {
  /** The last selected area, which is offered again. */
  rememberedAreaRect: DisplayArea | null;
  /** Time of the last recording or screenshot of the area, in epoch milliseconds. */
  rememberedAreaUsedAt: number | null;
  lastRecordTarget: CaptureMode;
  lastCaptureTarget: CaptureMode;
  selectedCaptureWindowId: number | null;
  selectedCaptureDisplay: DisplaySelection | null;
  areaCaptureInFlight: boolean;
  /** Whether the dock was visible before it was hidden for a picker. */
  wasDockVisibleBeforePicker: boolean;
  /** Whether the last recording or screenshot was started with the mouse. */
  wasStartedByPointer: boolean;
}

/** Guards for actions that are cancelled by a newer one of their kind. */
interface SequenceFields {
  commandSequence: LatestWins;
  closeSequence: LatestWins;
  restoreAreaSequence: LatestWins;
  countdownGeneration: LatestWins;
}

interface StartFields {
  pendingCountdownRequest: RecordingStartRequest | null;
  /** Request of the current or last recording. */
  lastRequest: RecordingStartRequest | null;
  /** Results of checking permissions and devices during the countdown, or null if this has failed. */
  preflight: Promise<RecordingPreflight | null> | null;
  /** Settles when all recorders are running, or the start has failed. */
  runningStart: Promise<unknown> | null;
  performanceRun: PerformanceRun | null;
}

interface RecordingFields {
  cursorPositions: CursorPoint[];
  /** Positions of the pauses, in seconds of recorded time. */
  sliceMarkers: number[];
  /** Whether the next cursor positions are the first after a pause. */
  isTrackResumed: boolean;
  captureRect: GlobalRectangle | null;
  /** Whether the system's recorder is running. */
  isNativeRecording: boolean;
  /** Whether the system's recorder has confirmed a pause. */
  nativePaused: boolean;
  pendingNativeAction: 'pause' | 'resume' | null;
  /** Last error message of the system's recorder. */
  recorderProblem: string | null;
  /** Whether drawings on the recorded window are saved separately from the video. */
  isRecordingAnnotations: boolean;
  hasMicAudio: boolean;
  screenRecorder: ScreenMediaRecorder | null;
  /** Stops cropping the screen's stream to the recorded area. */
  cleanUpCrop: (() => void) | null;
  /** Time of the first frame in epoch milliseconds, or of the start while the first frame is unknown. */
  screenStartedAtEpochMs: number | null;
  hasFirstSample: boolean;
  /** Start of the last pause of the screen recording, in epoch milliseconds. */
  screenPausedAtEpochMs: number;
  /** Total length of all completed pauses in milliseconds. */
  screenPausedMs: number;
  hasUsedDrawing: boolean;
  /** The steps that end the recording. Kept after a failure, for another attempt. */
  finish: RecordingFinish | null;

  /** Recorded time before the last pause, in milliseconds. */
  accumulatedActiveMs: number;
  /** Time at which the recording was started or last resumed, in epoch milliseconds. */
  stretchStartedAtMs: number;
  elapsedTicker: Timer | undefined;
}

interface CameraFields {
  warmCamera: WarmCamera | null;
  /** Timer that closes a camera opened in advance, if no recording starts. */
  warmCameraTimer: Timer | undefined;
  /** Whether a recording is about to use the camera that was opened in advance, which must not be closed then. */
  cameraArming: boolean;
  cameraRecorder: ScreenMediaRecorder | null;
  /** Total pause time of the camera minus that of the screen, in seconds, after each pause. */
  cameraPauseShiftsSeconds: number[];
}

/** Internal data of the dock. Changes don't render the page again. */
export interface DockFields extends TargetFields, SequenceFields, StartFields, RecordingFields, CameraFields {
  /**
   * Whether a microphone is selected or the user has chosen none. Until then, one that is enabled by default is selected
   * as soon as it is known.
   */
  isMicrophoneDecided: boolean;
  isCameraDecided: boolean;
  /** Whether the dock still has to open the view that is set in the preferences. */
  isLaunchViewDue: boolean;
  /** Turns the bar's animations on after it has appeared. */
  instantTimer: Timer | undefined;
}

export const createDockFields = (): DockFields => ({
  rememberedAreaRect: null,
  rememberedAreaUsedAt: null,
  lastRecordTarget: 'full-screen',
  lastCaptureTarget: 'full-screen',
  selectedCaptureWindowId: null,
  selectedCaptureDisplay: null,
  areaCaptureInFlight: false,
  wasDockVisibleBeforePicker: false,
  wasStartedByPointer: false,

  commandSequence: createLatestWins(),
  closeSequence: createLatestWins(),
  restoreAreaSequence: createLatestWins(),
  countdownGeneration: createLatestWins(),

  pendingCountdownRequest: null,
  lastRequest: null,
  preflight: null,
  runningStart: null,
  performanceRun: null,

  cursorPositions: [],
  sliceMarkers: [],
  isTrackResumed: false,
  captureRect: null,
  isNativeRecording: false,
  nativePaused: false,
  pendingNativeAction: null,
  recorderProblem: null,
  isRecordingAnnotations: false,
  hasMicAudio: false,
  screenRecorder: null,
  cleanUpCrop: null,
  screenStartedAtEpochMs: null,
  hasFirstSample: false,
  screenPausedAtEpochMs: 0,
  screenPausedMs: 0,
  hasUsedDrawing: false,
  finish: null,
  accumulatedActiveMs: 0,
  stretchStartedAtMs: 0,
  elapsedTicker: undefined,

  warmCamera: null,
  warmCameraTimer: undefined,
  cameraArming: false,
  cameraRecorder: null,
  cameraPauseShiftsSeconds: [],

  isMicrophoneDecided: false,
  isCameraDecided: false,
  isLaunchViewDue: true,
  instantTimer: undefined,
});
