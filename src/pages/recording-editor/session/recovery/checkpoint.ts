import type { SubtitlePreset } from '#contracts/project/subtitles';
import type { EditorHistorySnapshot } from '../../document/document-pieces';
import type { ById, RecordingProjectState } from '../../document/recording-project';

export const CHECKPOINT_SCHEMA_VERSION = 1;

/** Fields about the project's media and folder that each checkpoint contains. */
export const MEDIA_PIECES = [
  'projectDir',
  'savedAt',
  'videoSourcePaths',
  'recordingResolution',
  'displayDimensions',
] as const satisfies (keyof RecordingProjectState)[];

/**
 * The whole project as stored in the recovery session. Lists all media, because the editor may have opened another
 * project since its launch. Large parts that seldom change are in sidecar files.
 */
export interface RecordingRecoveryCheckpoint {
  schemaVersion: typeof CHECKPOINT_SCHEMA_VERSION;
  kind: 'recording';
  /**
   * State without the URLs of camera and voiceover clips, because they contain a token that is invalid after a restart.
   */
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
    /** Path of the cursor track, which is compressed with gzip. An hour's track has 20 MB of text. */
    cursorSidecarPath?: string | undefined;
    annotationSidecarPath?: string | undefined;
    /** Path from which each file in a saved project was copied, in case the project is missing. */
    originalPaths: ById<string>;
  };
  /** Paths of the media files. The main process keeps temporary files among them until the session ends. */
  mediaPaths: string[];
}
