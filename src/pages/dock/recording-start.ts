import type { DisplayRectangle, GlobalRectangle } from '#contracts/base/geometry';
import type { NativeCaptureCapabilities, NativeMicrophoneDevice } from '#contracts/capture/recording';
import type { DockState } from './dock-state';

/** Microphone, camera and frame rate of a recording. IDs are null if the device is off. */
export interface RecordingInputs {
  micId: string | null;
  cameraId: string | null;
  fps: DockState['fps'];
}

/** All parameters to start a recording. */
export interface RecordingStartRequest extends RecordingInputs {
  /** ID of a window's capture source, if it is known. */
  sourceId: string | null;
  windowId?: number;
  displayId?: number;
  /** Rectangle in which the cursor is tracked, or null for the primary display. */
  cursorRect: GlobalRectangle | null;
  cropRect?: DisplayRectangle;
  /** Seconds to count down, or null to start immediately. */
  countdownSeconds: number | null;
  /** Whether the area overlay stays visible during the recording and lets clicks through. */
  lockAreaOverlay?: boolean;
  /** Whether a picker has hidden the dock, which must be shown before the countdown. */
  restoreDockAfterSelection?: boolean;
}

/** Permissions and devices that were checked during a countdown. Null means that a check wasn't necessary. */
export interface RecordingPreflight {
  /** Time at which the checks were completed, as in `performance.now()`. */
  createdAtMs: number;
  micId: string | null;
  windowId: number | null;
  screenAccess: boolean;
  capabilities: NativeCaptureCapabilities | null;
  nativeMics: NativeMicrophoneDevice[] | null;
  micAccess: boolean | null;
  displayId: number | null;
}

/** Start time and common details of the performance samples of one recording. */
export interface PerformanceRun {
  startedAtMs: number;
  details: Record<string, unknown>;
}
