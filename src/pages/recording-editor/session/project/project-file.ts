/** `project.json`, the document in a recording's bundle. Where the editor holds addresses, it holds asset names. */

import type { STORED_PIECES } from '../../document/document-pieces';
import type { ById, RecordingProjectState } from '../../document/recording-project';

export const PROJECT_FILE_VERSION = 1;

type NamedPieces = 'projectName' | 'projectId' | 'savedAt' | 'recordingResolution' | 'displayDimensions';

export interface ProjectFileContent extends Pick<RecordingProjectState, (typeof STORED_PIECES)[number] | NamedPieces> {
  videoSourceFilenames: readonly string[];
  /** For each source. */
  audioWaveformFilenames: readonly (string | null)[];
  /** Set when all camera segments show one video. */
  cameraVideoFilename: string | null;
  /** For each voiceover clip, like their waveforms. */
  voiceoverFilenames: readonly string[];
  voiceoverWaveformFilenames: readonly (string | null)[];
  wallpaperFilename: string | null;
  imageOverlayFilenames: ById<string>;
  /** By `cardBackgroundKey` and `cardLayerKey`. */
  fillerImageFilenames: ById<string>;
  /** Takes the place of `cursorData`, which older projects have inline. */
  cursorDataFilename: string | null;
}

export interface ProjectFile extends ProjectFileContent {
  version: typeof PROJECT_FILE_VERSION;
  savedAt: string;
}
