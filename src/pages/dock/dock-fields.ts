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

/** A camera that is open, or about to be, before anything records it. */
export interface WarmCamera {
  deviceId: string;
  /** Null when it is no longer wanted by then. */
  opened: Promise<MediaStream | null>;
  /** Null until it delivers pictures. */
  stream: MediaStream | null;
  /** Monotonic. */
  readyAtMs: number;
  /** The browser puts a camera to sleep that nobody watches, here and in every other window. */
  viewer: HiddenVideo | null;
}

/** What to record or capture. */
interface TargetFields {
  /** The last area, offered again. */
  rememberedAreaRect: DisplayArea | null;
  /** When it last served, in wall-clock time. */
  rememberedAreaUsedAt: number | null;
  lastRecordTarget: CaptureMode;
  lastCaptureTarget: CaptureMode;
  selectedCaptureWindowId: number | null;
  selectedCaptureDisplay: DisplaySelection | null;
  /** An area screenshot is being taken. */
  areaCaptureInFlight: boolean;
  /** The dock was in view when a picker took its place. */
  isDockBehindPicker: boolean;
  /** The last capture or recording was asked for by a click, and not by keys or a command. */
  isByPointer: boolean;
}

/** Each lets the newest of some actions stop the older ones. */
interface SequenceFields {
  commandSequence: LatestWins;
  closeSequence: LatestWins;
  restoreAreaSequence: LatestWins;
  countdownGeneration: LatestWins;
}

interface StartFields {
  pendingCountdownRequest: RecordingStartRequest | null;
  /** What is recorded, or was recorded last. */
  lastRequest: RecordingStartRequest | null;
  /** Resolves with null when the preparation failed. */
  preflight: Promise<RecordingPreflight | null> | null;
  /** Settles when the recorder and everything around it runs, or the start has failed. */
  startUnderWay: Promise<unknown> | null;
  performanceRun: PerformanceRun | null;
}

interface RecordingFields {
  cursorPositions: CursorPoint[];
  /** Seconds of recorded time at each pause. */
  sliceMarkers: number[];
  /** The next samples are the first after a pause. */
  isTrackResumed: boolean;
  captureRect: GlobalRectangle | null;
  /** The system's recorder runs. */
  isNativeRecording: boolean;
  /** It has said that it pauses. */
  nativePaused: boolean;
  pendingNativeAction: 'pause' | 'resume' | null;
  /** The last failure that it has told of. */
  recorderProblem: string | null;
  /** Strokes on the recorded window are kept. */
  isRecordingAnnotations: boolean;
  hasMicAudio: boolean;
  screenRecorder: ScreenMediaRecorder | null;
  /** Ends the cutting of an area out of the screen's stream. */
  cleanUpCrop: (() => void) | null;
  /** Wall-clock time of the recording's first frame or, until that is known, of its start. */
  screenStartedAtEpochMs: number | null;
  hasFirstSample: boolean;
  /** Wall-clock time at which the screen's pictures stopped for the last pause. */
  screenPausedAtEpochMs: number;
  /** The length of all pauses that are over. */
  screenPausedMs: number;
  hasUsedDrawing: boolean;
  /** The stop that is under way or has failed. */
  finish: RecordingFinish | null;

  /** The recorded time before the running stretch. */
  accumulatedActiveMs: number;
  /** Wall-clock time at which the running stretch began. */
  stretchStartedAtMs: number;
  elapsedTicker: Timer | undefined;
}

interface CameraFields {
  /** A recording can take it over. */
  warmCamera: WarmCamera | null;
  /** Closes it again when nobody comes to record. */
  warmCameraTimer: Timer | undefined;
  /** A start is taking the warm camera, which nobody may release. */
  cameraArming: boolean;
  cameraRecorder: ScreenMediaRecorder | null;
  /** How much longer than the screen's the camera's pauses have been, after each of them. */
  cameraPauseShiftsSeconds: number[];
}

/** What the dock knows and doesn't show: it changes without a redraw. */
export interface DockFields extends TargetFields, SequenceFields, StartFields, RecordingFields, CameraFields {
  /** The dock has not taken its first view from the preferences, nor from a command. */
  isLaunchViewDue: boolean;
  /** Ends the first moments, in which the bar shows changes without motion. */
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
  isDockBehindPicker: false,
  isByPointer: false,

  commandSequence: createLatestWins(),
  closeSequence: createLatestWins(),
  restoreAreaSequence: createLatestWins(),
  countdownGeneration: createLatestWins(),

  pendingCountdownRequest: null,
  lastRequest: null,
  preflight: null,
  startUnderWay: null,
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

  isLaunchViewDue: true,
  instantTimer: undefined,
});
