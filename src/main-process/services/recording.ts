import type { Rectangle } from '#contracts/base/geometry';
import type { CursorPoint } from '#contracts/capture/cursor-data';
import type { SCKStatusEvent } from '#contracts/capture/recording';
import type { RecordingHandoff } from '#contracts/editing/editor-launch';

/** The native screen recorder, which makes one recording at a time. */
export interface ScreenRecorderService {
  readonly recording: {
    readonly outputPath: string;
    /** Time of the first frame in milliseconds since the Unix epoch, or null until the recorder has reported it. */
    readonly firstSampleWallClock: number | null;
  } | null;
  /** Sets the only listener for the recorder's events. */
  setSCKStatusCallback(callback: (event: SCKStatusEvent) => void): void;
  /** Sends an event of the recorder to the dock. */
  broadcastSCKStatus(event: SCKStatusEvent): void;
  /** Finishes the recording of a page or application that is ending, so that its video is complete. Never rejects. */
  finishAbandonedRecording(): Promise<void>;
}

/** Data of a recording that never reached an editor, because the dock has ended first. */
export type UnopenedRecording = Pick<
  RecordingHandoff,
  'videoPath' | 'videoPaths' | 'hasMicAudio' | 'cameraPath' | 'cameraStartOffsetSeconds' | 'cursorPath'
>;

/** The folder that holds recordings until an editor takes them over. */
export interface RecordingsFolderService {
  cleanupRecordingsDir(): Promise<void>;
  /** Resolves when all recordings are written. Returns null if none is being written. */
  untilWritten(): Promise<unknown> | null;
  /** Deletes the cursor journal of a recording once a recovery session has all its cursor data. Never rejects. */
  forgetCursorJournal(videoPath: string): Promise<void>;
}

/** Records the mouse during a screen recording. */
export interface CursorTrackerService {
  /** True from the start of a recording to its end, including pauses. Applies to every kind of recorder. */
  readonly isTracking: boolean;
  /** Stops recording the mouse and returns the samples that the dock hasn't received. */
  stop(): CursorPoint[];
  /** Aligns the samples with the frames of the native recorder. Call this before the dock receives the event. */
  followRecorder(event: SCKStatusEvent): void;
}

/** The transparent overlay on which the user draws during a recording. */
export interface DrawOverlayService {
  closeDrawOverlayWindow(): void;
  /** Moves the overlay on which the user draws to the display of the recorded window. */
  updateDrawOverlayBounds(): void;
  /**
   * Returns the keyboard to the overlay on which the user draws. Call this when another window gives the keyboard up.
   */
  focusDrawOverlay(): void;
}

/** Stores the user's strokes during the recording of a window. */
export interface AnnotationRecordingService {
  /** Frame of the recorded window in global points. Null if no window is recorded or it isn't on screen. */
  readonly recordedWindowBounds: Rectangle | null;
  /** The window's frame at the start of the recording, which determines the video's size. */
  readonly firstWindowBounds: Rectangle | null;
  /** Aligns the strokes with the frames of the native recorder. */
  followRecorder(event: SCKStatusEvent): void;
  terminateAnnotationRecording(): void;
  /** Sends the frame of the recorded window to the draw overlay. */
  sendDrawTargetBounds(): void;
}
