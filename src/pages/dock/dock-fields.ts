import type { CursorPoint } from '#contracts/cursor-data';
import type { DisplayRectangle, GlobalRectangle, PageRectangle } from '#contracts/geometry';
import type { DisplaySelection } from '#contracts/screen-sources';
import type { CaptureMode } from '#contracts/screenshot';
import { createLatestWins, type LatestWins } from '#page-services/latest-wins';
import type { PerformanceRun, RecordingPreflight, RecordingStartRequest } from './recording-start';

type Timer = ReturnType<typeof setTimeout>;

/** Records a stream with the browser's own recorder. */
export interface ScreenMediaRecorder {
  readonly stream: MediaStream;
  readonly state: RecordingState;
  readonly mimeType: string;
  /** Without pauses. */
  readonly activeDurationMs: number;
  /** These two are wall-clock times; null until then. */
  readonly startedAtEpochMs: number | null;
  readonly firstFrameEpochMs: number | null;
  start(): void;
  pause(): void;
  resume(): void;
  stop(): Promise<Blob>;
  stopTracks(): void;
}

/** What to record or capture. */
interface TargetFields {
  /** The area for the next recording or screenshot. */
  activeAreaRect: DisplayRectangle | null;
  /** The last area, offered again. */
  rememberedAreaRect: DisplayRectangle | null;
  /** When it last served, in wall-clock time. */
  rememberedAreaUsedAt: number | null;
  lastRecordTarget: CaptureMode;
  lastCaptureTarget: CaptureMode;
  selectedCaptureWindowId: number | null;
  selectedCaptureDisplay: DisplaySelection | null;
  areaPresets: PageRectangle[];
  /** An area screenshot is being taken. */
  areaCaptureInFlight: boolean;
  /** These two pickers are open for the dock. */
  windowPickerForRecording: boolean;
  displayPickerOpen: boolean;
}

/** Each lets the newest of some actions stop the older ones. */
interface SequenceFields {
  commandSequence: LatestWins;
  closeSequence: LatestWins;
  restoreAreaSequence: LatestWins;
  countdownGeneration: LatestWins;
  cameraWarmGeneration: LatestWins;
}

interface StartFields {
  pendingCountdownRequest: RecordingStartRequest | null;
  countdownTimer: Timer | undefined;
  preflight: RecordingPreflight | null;
  preflightUnderWay: Promise<void> | null;
  performanceRun: PerformanceRun | null;
}

interface RecordingFields {
  cursorPositions: CursorPoint[];
  /** Seconds of recorded time at each pause. */
  sliceMarkers: number[];
  captureRect: GlobalRectangle | null;
  /** The system's recorder runs. */
  isNativeRecording: boolean;
  /** It has said that it pauses. */
  nativePaused: boolean;
  pendingNativeAction: 'pause' | 'resume' | null;
  /** Strokes on the recorded window are kept. */
  isRecordingAnnotations: boolean;
  hasMicAudio: boolean;
  screenRecorder: ScreenMediaRecorder | null;
  /** Ends the cutting of an area out of the screen's stream. */
  cleanUpCrop: (() => void) | null;
  /** Wall-clock time of the recording's first frame or, until that is known, of its start. */
  screenStartedAtEpochMs: number | null;
  hasFirstSample: boolean;
  hasUsedDrawing: boolean;

  /** The recorded time before the running stretch. */
  accumulatedActiveMs: number;
  /** Wall-clock time at which the running stretch began. */
  stretchStartedAtMs: number;
  elapsedTicker: Timer | undefined;
}

interface CameraFields {
  /** The open camera that a recording can take over. */
  warmCamera: { stream: MediaStream; deviceId: string; readyAtMs: number } | null;
  pickerWarmTimer: Timer | undefined;
  /** A start is taking the warm camera, which nobody may release. */
  cameraArming: boolean;
  cameraRecorder: ScreenMediaRecorder | null;
  cameraRecorderStream: MediaStream | null;
  /** The camera's recorder was started for the current recording. */
  isCameraArmed: boolean;
}

/** What the dock knows and doesn't show: it changes without a redraw. */
export interface DockFields extends TargetFields, SequenceFields, StartFields, RecordingFields, CameraFields {
  /** The dock has not taken its first view from the preferences, nor from a command. */
  isLaunchViewDue: boolean;
  /** Ends the first moments, in which the bar shows changes without motion. */
  instantTimer: Timer | undefined;
}

export const createDockFields = (): DockFields => ({
  activeAreaRect: null,
  rememberedAreaRect: null,
  rememberedAreaUsedAt: null,
  lastRecordTarget: 'full-screen',
  lastCaptureTarget: 'full-screen',
  selectedCaptureWindowId: null,
  selectedCaptureDisplay: null,
  areaPresets: [],
  areaCaptureInFlight: false,
  windowPickerForRecording: false,
  displayPickerOpen: false,

  commandSequence: createLatestWins(),
  closeSequence: createLatestWins(),
  restoreAreaSequence: createLatestWins(),
  countdownGeneration: createLatestWins(),
  cameraWarmGeneration: createLatestWins(),

  pendingCountdownRequest: null,
  countdownTimer: undefined,
  preflight: null,
  preflightUnderWay: null,
  performanceRun: null,

  cursorPositions: [],
  sliceMarkers: [],
  captureRect: null,
  isNativeRecording: false,
  nativePaused: false,
  pendingNativeAction: null,
  isRecordingAnnotations: false,
  hasMicAudio: false,
  screenRecorder: null,
  cleanUpCrop: null,
  screenStartedAtEpochMs: null,
  hasFirstSample: false,
  hasUsedDrawing: false,
  accumulatedActiveMs: 0,
  stretchStartedAtMs: 0,
  elapsedTicker: undefined,

  warmCamera: null,
  pickerWarmTimer: undefined,
  cameraArming: false,
  cameraRecorder: null,
  cameraRecorderStream: null,
  isCameraArmed: false,

  isLaunchViewDue: true,
  instantTimer: undefined,
});
