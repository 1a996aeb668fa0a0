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

export interface RecordingStreamEnd {
  token: string;
  /** Screen: the JSON text of the cursor track. */
  cursorData?: string;
  /** Camera: how long it really ran, without pauses. */
  wallDurationSeconds?: number;
  /** The page has heard that a write failed, and wants what was written before it. */
  isCutShort?: boolean;
}

export interface RecordedStream {
  videoPath: string;
  filePath: string;
  cursorPath?: string;
}
