import type { SubtitlePreset } from '#contracts/project/subtitles';
import type { EditorHistorySnapshot } from '../../document/document-pieces';
import type { ById, RecordingProjectState } from '../../document/recording-project';

export const CHECKPOINT_SCHEMA_VERSION = 1;

/** What a checkpoint says about the media, beside the tracks. */
export const MEDIA_PIECES = [
  'projectDir',
  'savedAt',
  'videoSourcePaths',
  'recordingResolution',
  'displayDimensions',
] as const satisfies (keyof RecordingProjectState)[];

/**
 * The whole project, as the recovery session keeps it. It names its own media, because the editor may have opened
 * another project since its launch. Large pieces that seldom change lie in sidecar files.
 */
export interface RecordingRecoveryCheckpoint {
  schemaVersion: typeof CHECKPOINT_SCHEMA_VERSION;
  kind: 'recording';
  /** The addresses of camera and voiceover clips are blank: they hold the media server's token, and end with it. */
  state: Omit<EditorHistorySnapshot, 'cursorData' | 'annotationData' | 'showSubtitles' | 'activeSubtitlePreset'>;
  projectName: string;
  projectId: string;
  transcriptData: null;
  transcriptSidecarPath?: string | undefined;
  showSubtitles: boolean;
  activeSubtitlePreset: SubtitlePreset;
  voiceoverSourcePathsById: ById<string>;
  cameraSourcePathsById: ById<string>;
  media: Pick<RecordingProjectState, (typeof MEDIA_PIECES)[number]> & {
    /** Compressed with gzip, like the strokes: an hour's cursor track has 20 MB of text. */
    cursorSidecarPath?: string | undefined;
    annotationSidecarPath?: string | undefined;
    /** What stands in for the files of a saved project when that is gone. */
    originalPaths: ById<string>;
  };
  /** The main process keeps the temporary files among these for as long as the session. */
  mediaPaths: string[];
}
