import type { Rectangle } from '#contracts/base/geometry';
import type { CursorPoint } from '#contracts/capture/cursor-data';
import type { SCKStatusEvent } from '#contracts/capture/recording';
import type { RecordingHandoff } from '#contracts/editing/editor-launch';

/** The native program that records the screen, one recording at a time. */
export interface ScreenRecorderService {
  /** Null while nothing is recorded. */
  readonly recording: {
    readonly outputPath: string;
    /** When the first picture was taken, in milliseconds since the Unix epoch; null until the recorder has said so. */
    readonly firstSampleWallClock: number | null;
  } | null;
  /** The one listener to what the recorder reports while it records. */
  setSCKStatusCallback(callback: (event: SCKStatusEvent) => void): void;
  /** Tells the dock. */
  broadcastSCKStatus(event: SCKStatusEvent): void;
  warmMacOSMajorVersion(): Promise<void>;
  /** For a recording whose page or application is about to be gone: what was captured becomes a finished file. Never fails. */
  finishAbandonedRecording(): Promise<void>;
}

/** What is left of a recording whose dock has ended before it. */
export type UnopenedRecording = Pick<
  RecordingHandoff,
  'videoPath' | 'videoPaths' | 'hasMicAudio' | 'cameraPath' | 'cameraStartOffsetSeconds' | 'cursorPath'
>;

/** The folder where recordings lie until an editor takes them over. */
export interface RecordingsFolderService {
  cleanupRecordingsDir(): Promise<void>;
  /** For a recording that an editor's session holds together with its whole cursor track. Never fails. */
  forgetCursorJournal(videoPath: string): Promise<void>;
}

/** Follows the mouse while the dock records. */
export interface CursorTrackerService {
  /** From the start of a recording to its stop, whichever recorder makes it, and through its pauses. */
  readonly isTracking: boolean;
  /** Gives the samples that the dock hasn't been sent yet. */
  stop(): CursorPoint[];
  /** Keeps the track's clock with the pictures of the native recorder. To be called before the dock hears the event. */
  followRecorder(event: SCKStatusEvent): void;
}

/** The transparent window that a person draws on while the screen is recorded. */
export interface DrawOverlayService {
  closeDrawOverlayWindow(): void;
  /** Moves the overlay to the display of the recorded window. */
  updateDrawOverlayBounds(): void;
  /** For a window that has taken the keyboard from whoever draws, and gives it back. */
  focusDrawOverlay(): void;
}

/** Keeps the strokes that are drawn while a window is recorded. */
export interface AnnotationRecordingService {
  /** The frame of the recorded window in global points; null when none is recorded or it is not on the screen. */
  readonly recordedWindowBounds: Rectangle | null;
  /** The same as the recording began: its video keeps that size. */
  readonly firstWindowBounds: Rectangle | null;
  /** Keeps the strokes' clock with the pictures of the native recorder. */
  followRecorder(event: SCKStatusEvent): void;
  terminateAnnotationRecording(): void;
  /** Tells the draw overlay where the recorded window is. */
  sendDrawTargetBounds(): void;
}
