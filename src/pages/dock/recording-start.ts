import type { DisplayRectangle, GlobalRectangle } from '#contracts/base/geometry';
import type { NativeCaptureCapabilities, NativeMicrophoneDevice } from '#contracts/capture/recording';
import type { DockState } from './dock-state';

/** What a video is recorded with. */
export interface RecordingInputs {
  micId: string | null;
  cameraId: string | null;
  fps: DockState['fps'];
}

/** What every start of a recording carries, whoever asks for it. */
export interface RecordingStartRequest extends RecordingInputs {
  /** The capture source of a window, if its picker found one. */
  sourceId: string | null;
  /** Recordings of a window only. */
  windowId?: number;
  displayId?: number;
  /** Where the cursor is tracked; null is the primary display. */
  cursorRect: GlobalRectangle | null;
  /** Recordings of an area only. */
  cropRect?: DisplayRectangle;
  /** Null starts at once. */
  countdownSeconds: number | null;
  /** The area's overlay stays up during the recording and lets clicks through. */
  lockAreaOverlay?: boolean;
  /** A picker has hidden the dock, which comes back before the countdown. */
  restoreDockAfterSelection?: boolean;
}

/** What was asked of the main process while the countdown ran. Null stands for what the request didn't need. */
export interface RecordingPreflight {
  /** Monotonic. */
  createdAtMs: number;
  micId: string | null;
  windowId: number | null;
  screenAccess: boolean;
  capabilities: NativeCaptureCapabilities | null;
  nativeMics: NativeMicrophoneDevice[] | null;
  micAccess: boolean | null;
  displayId: number | null;
}

/** What the measured phases of one recording have in common. */
export interface PerformanceRun {
  /** Monotonic. */
  startedAtMs: number;
  details: Record<string, unknown>;
}
