/** Content of `project.json` in a project folder. Names of asset files replace the URLs of the document. */

import type { STORED_PIECES } from '../../document/document-pieces';
import type { ById, RecordingProjectState } from '../../document/recording-project';

export const PROJECT_FILE_VERSION = 1;

type NamedPieces = 'projectName' | 'projectId' | 'savedAt' | 'recordingResolution' | 'displayDimensions';

export interface ProjectFileContent extends Pick<RecordingProjectState, (typeof STORED_PIECES)[number] | NamedPieces> {
  videoSourceFilenames: readonly string[];
  /** Names of the waveform files, by the index of the video. */
  audioWaveformFilenames: readonly (string | null)[];
  /** Name of the camera video if all camera segments use the same one. */
  cameraVideoFilename: string | null;
  /** Names of the voiceover files, by clip index. */
  voiceoverFilenames: readonly string[];
  voiceoverWaveformFilenames: readonly (string | null)[];
  wallpaperFilename: string | null;
  imageOverlayFilenames: ById<string>;
  /** Names of images on title cards. The keys contain the ids of card and layer. */
  fillerImageFilenames: ById<string>;
  /** Name of the file with the cursor track. Older projects contain the track itself, in `cursorData`. */
  cursorDataFilename: string | null;
}

export interface ProjectFile extends ProjectFileContent {
  version: typeof PROJECT_FILE_VERSION;
  savedAt: string;
}
