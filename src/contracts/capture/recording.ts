import type { RecordingResolution } from '../application/preferences';
import type { DisplayRectangle } from '../base/geometry';

/** What the system's recorder is to record. */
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
  /** Present when the recording has several files. */
  videoPaths?: string[];
  duration: number;
  backend: string;
  telemetry?: unknown;
}

/** The error of a recorder that has ended though nobody has stopped it. */
export const RECORDER_ENDED = 'recorder-ended';
/** The error of a stop when nothing was recorded. */
export const NO_NATIVE_RECORDING = 'No active native recording';

/** An event of the running recorder. */
export interface SCKStatusEvent {
  status: 'paused' | 'resumed' | 'error' | 'firstSample';
  message?: string;
  error?: string;
  /** When the first picture was taken, in milliseconds since the Unix epoch. */
  firstSampleWallClock?: number;
  /** When the pictures stopped or went on, in milliseconds since the Unix epoch. The event arrives later. */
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

/** What tells when the pictures of a video were taken, in milliseconds since the Unix epoch. */
export interface PictureTimes {
  /** When the recorder was started. It begins with the next picture that it gets, which may have been taken before. */
  startedAtEpochMs: number;
  /** Of some pictures that came from then on. A busy recorder may have left some of them out, and have others. */
  takenAtEpochMs: number[];
}

export interface RecordingStreamEnd {
  token: string;
  /** Screen: the JSON text of the cursor track. */
  cursorData?: string;
  /** Screen and camera. */
  pictureTimes?: PictureTimes;
  /** The page has heard that a write failed, and wants what was written before it. */
  isCutShort?: boolean;
}

export interface RecordedStream {
  videoPath: string;
  filePath: string;
  cursorPath?: string;
  /** When the first picture in the video was taken, in milliseconds since the Unix epoch. */
  startedAtEpochMs?: number;
}
