import type { RecordingResolution } from '../application/preferences';
import type { DisplayRectangle } from '../base/geometry';

/** Configuration of the native screen recorder. */
export interface NativeRecordingConfig {
  type: 'display' | 'window';
  windowId?: number;
  displayId?: number;
  cropRect?: DisplayRectangle;
  fps: number;
  resolution: RecordingResolution;
  microphoneDeviceId?: string;
}

export interface NativeRecordingResult {
  videoPath: string;
  /** Paths of all files, if the recording has several. */
  videoPaths?: string[];
  duration: number;
  backend: string;
  telemetry?: unknown;
}

/** Error code for a recorder that ended without a request to stop. */
export const RECORDER_ENDED = 'recorder-ended';
/** Error message of a stop without a running recording. */
export const NO_NATIVE_RECORDING = 'No active native recording';

/** An event that the native recorder reports. */
export interface SCKStatusEvent {
  status: 'paused' | 'resumed' | 'error' | 'firstSample';
  message?: string;
  error?: string;
  /** Time of the first picture in milliseconds since the Unix epoch. */
  firstSampleWallClock?: number;
  /**
   * Time at which the pictures paused or resumed, in milliseconds since the Unix epoch. The event itself arrives later.
   */
  wallClock?: number;
}

export interface NativeCaptureCapabilities {
  sckAvailable: boolean;
  sckMicrophoneAvailable: boolean;
}

export interface NativeMicrophoneDevice {
  id: string;
  label: string;
  isDefault: boolean;
}

export const RECORDING_STREAM_KINDS = ['screen', 'camera', 'voiceover'] as const;
export type RecordingStreamKind = (typeof RECORDING_STREAM_KINDS)[number];

export interface RecordingStreamStart {
  kind: RecordingStreamKind;
  mimeType: string;
}

/** Times of a video's pictures, in milliseconds since the Unix epoch. They show when the first one was taken. */
export interface PictureTimes {
  /** Time at which the recorder was started. Its first picture may have been taken earlier. */
  startedAtEpochMs: number;
  /** Times at which some later pictures were taken. The recorder may have dropped some of them. */
  takenAtEpochMs: number[];
}

export interface RecordingStreamEnd {
  token: string;
  /** The cursor track as JSON, for a screen recording. */
  cursorData?: string;
  /** Times of some pictures, for a screen or camera recording. */
  pictureTimes?: PictureTimes;
  /** True after a failed write. The data written before it is kept. */
  isCutShort?: boolean;
}

export interface RecordedStream {
  videoPath: string;
  filePath: string;
  cursorPath?: string;
  /** Time at which the video's first picture was taken, in milliseconds since the Unix epoch. */
  startedAtEpochMs?: number;
}
