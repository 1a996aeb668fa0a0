import type { RecordingResolution } from '../application/preferences';
import type { Size } from '../base/geometry';
import type { CaptureMode } from '../capture/screenshot';
import type { CaptureManifest, PngSize } from '../project/capture-manifest';

export const EDITOR_KINDS = ['recording', 'capture'] as const;
export type EditorKind = (typeof EDITOR_KINDS)[number];

/** Which stored copy of an editor's unsaved work to restore: the latest, or the one before. */
export type RecoveryGeneration = 'current' | 'previous';

export interface InitialFrameStyle {
  padding?: number;
  borderRadius?: number;
}

interface RecoveryLaunchData {
  recoveryMode: true;
  recoverySessionId: string | null;
  recoveryGeneration: RecoveryGeneration | null;
  /** The editor's document with its unsaved changes, in a format that only the editor reads. */
  recoveryCheckpoint: unknown;
}

/** A finished recording that the dock passes to an editor, as JSON text. */
export interface RecordingHandoff {
  videoPath: string;
  /** Paths of all files, if the recording has several. */
  videoPaths?: string[];
  /** Path of the cursor track, unless saving it failed. */
  cursorPath?: string;
  annotationPath?: string | null;
  hasMicAudio: boolean;
  cameraPath?: string;
  /**
   * Time from the start of the screen recording to the camera's first picture. Negative if the camera started first.
   */
  cameraStartOffsetSeconds?: number;
  /**
   * Change of the offset between screen and camera after each pause, because they never pause at exactly the same
   * moment.
   */
  cameraPauseShiftsSeconds?: number[];
  recordingResolution: RecordingResolution;
  /** Size of the recorded area in points; null for the whole primary display. */
  displayDimensions: Size | null;
}

/** A new recording to open in the editor. Paths are absolute, and pages may read them. */
export interface RecordingLaunchData {
  videoFilePath: string;
  /** The user's own video file, if the editor plays a copy of it. */
  sourcePath?: string;
  /** Size and time of the file at `sourcePath` when it was copied. Another video may have replaced the file since. */
  sourceVersion?: string;
  /** True if the user opened an existing video file, which is kept even if the editor closes without saving. */
  isImported?: boolean;
  /** Present when the recording has several files. */
  videoFilePaths?: string[];
  cursorDataPath: string | null;
  annotationDataPath: string | null;
  hasMicAudio: boolean;
  cameraFilePath: string | null;
  /** Seconds from the start of the screen recording to the camera's first picture. */
  cameraStartOffsetSeconds?: number;
  cameraPauseShiftsSeconds?: number[];
  recordingResolution?: RecordingResolution | null;
  displayDimensions?: Size | null;
  initialFrameStyle?: InitialFrameStyle;
}

/** What the recording editor opens: a saved project or a new recording. Sent as JSON text. */
export type RecordingEditorLaunchPayload = ({ projectDir: string } | RecordingLaunchData) &
  (RecoveryLaunchData | { recoveryMode?: never });

export interface CaptureEditorLaunchData {
  pngPath: string;
  pngDimensions: PngSize | null;
  /** Fingerprint of the screenshot's file as it is now; missing if the file can't be read. */
  pngFingerprint?: string;
  captureTimestamp?: number;
  manifest: CaptureManifest | null;
  /** True if the edits were recovered after an editor didn't close normally. The screenshot's file may lack them. */
  isRecovered?: boolean;
  /** True if the project's manifest couldn't be read, so the screenshot opens without its edits. */
  hasDamagedManifest?: boolean;
  captureMode?: CaptureMode;
  displayDimensions?: Size;
  defaultSource?: 'area-capture-edit';
  initialFrameStyle?: InitialFrameStyle;
  startWithSystemWallpaper: boolean;
}

/**
 * Reason for storing a screenshot's edits. If somebody else has changed the project, an autosave asks once whether to
 * replace their version. A discard restores the earlier edits, but keeps changes by others.
 */
export type CaptureSaveReason = 'autosave' | 'discard';

/** Unsaved work of an editor that didn't close normally, as the dock and the status menu offer it. */
export interface RecoverySummary {
  sessionId: string;
  kind: EditorKind;
  title: string;
  crashedAtIso: string;
  expiresAtIso: string;
  /** True for a recording that no editor has lost: none had stored work on it, or the user had closed its editor. */
  isWaiting: boolean;
}
