import type { RecordingResolution } from '../application/preferences';
import type { Size } from '../base/geometry';
import type { CaptureMode } from '../capture/screenshot';
import type { CaptureManifest, PngSize } from '../project/capture-manifest';

export const EDITOR_KINDS = ['recording', 'capture'] as const;
export type EditorKind = (typeof EDITOR_KINDS)[number];

/** Which of the two kept checkpoints an editor is reopened from. */
export type RecoveryGeneration = 'current' | 'previous';

export interface InitialFrameStyle {
  padding?: number;
  borderRadius?: number;
}

interface RecoveryLaunchData {
  recoveryMode: true;
  recoverySessionId: string | null;
  recoveryGeneration: RecoveryGeneration | null;
  /** The editor's own document, as it wrote it. */
  recoveryCheckpoint: unknown;
}

/** A recording as the dock hands it over when it has ended. It travels as JSON text. */
export interface RecordingHandoff {
  videoPath: string;
  /** Present when the recording has several files. */
  videoPaths?: string[];
  /** Absent when the cursor's track could not be saved. */
  cursorPath?: string;
  annotationPath?: string | null;
  hasMicAudio: boolean;
  cameraPath?: string;
  /** From the start of the screen's recording to the first picture of the camera. Below 0 when that came before. */
  cameraStartOffsetSeconds?: number;
  /** For each pause, by how much that has changed after it: the two never pause in quite the same moment. */
  cameraPauseShiftsSeconds?: number[];
  recordingResolution: RecordingResolution;
  /** In points; null when the whole primary display was recorded. */
  displayDimensions: Size | null;
}

/** A fresh recording, ready to be opened. Paths are absolute and readable by the page. */
export interface RecordingLaunchData {
  videoFilePath: string;
  /** Where the user has the video of which `videoFilePath` is a copy. */
  sourcePath?: string;
  /** The user keeps the video as a file, whatever becomes of the editor. */
  isImported?: boolean;
  /** Present when the recording has several files. */
  videoFilePaths?: string[];
  cursorDataPath: string | null;
  annotationDataPath: string | null;
  hasMicAudio: boolean;
  cameraFilePath: string | null;
  /** Both as the dock has measured them. */
  cameraStartOffsetSeconds?: number;
  cameraPauseShiftsSeconds?: number[];
  recordingResolution?: RecordingResolution | null;
  displayDimensions?: Size | null;
  initialFrameStyle?: InitialFrameStyle;
}

/** What the recording editor opens: a saved project or a fresh recording. It travels as JSON text. */
export type RecordingEditorLaunchPayload = ({ projectDir: string } | RecordingLaunchData) &
  (RecoveryLaunchData | { recoveryMode?: never });

export interface CaptureEditorLaunchData {
  pngPath: string;
  pngDimensions: PngSize | null;
  /** Of the file as it is now. Absent when it can't be read. */
  pngFingerprint?: string;
  captureTimestamp?: number;
  manifest: CaptureManifest | null;
  /** The manifest is what a lost editor has written last: the screenshot's file may lack these edits. */
  isRecovered?: boolean;
  /** The project's own manifest couldn't be read, so the screenshot opens without those edits. */
  hasDamagedManifest?: boolean;
  captureMode?: CaptureMode;
  displayDimensions?: Size;
  defaultSource?: 'area-capture-edit';
  initialFrameStyle?: InitialFrameStyle;
  startWithSystemWallpaper: boolean;
}

/**
 * Why a screenshot's edits are written. Where somebody else has changed its project meanwhile, an autosave asks once, and
 * a save each time. A discard puts older edits back, and leaves what is somebody else's.
 */
export type CaptureSaveReason = 'autosave' | 'save' | 'discard';

/** An editor that was lost with its work, as the dock and the status menu offer it. */
export interface RecoverySummary {
  sessionId: string;
  kind: EditorKind;
  title: string;
  crashedAtIso: string;
  expiresAtIso: string;
}
