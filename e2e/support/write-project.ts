/*
 * Builds a saved project on disk: it moves the given videos into an `assets` folder and writes a
 * `project.json` that refers to them by file name.
 */
import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import {
  createRecordingProject,
  type RecordingProjectState,
} from '../../src/pages/recording-editor/document/recording-project';
import { PROJECT_FILE_VERSION } from '../../src/pages/recording-editor/session/project/project-file';

/** Creates a project from some videos, which are moved into it, as if a person had edited and saved them. */
export function writeProject(
  projectDir: string,
  { sources, camera }: { sources: string[]; camera?: string },
  pieces: Partial<RecordingProjectState>,
): string {
  mkdirSync(path.join(projectDir, 'assets'), { recursive: true });
  // Renaming needs source and project on the same file system. Base names must differ, or a later
  // video replaces an earlier one.
  const moveIn = (file: string) => {
    renameSync(file, path.join(projectDir, 'assets', path.basename(file)));
    return path.basename(file);
  };
  // The fields after `pieces` win over it, so the names match the files that were moved.
  const project = {
    ...createRecordingProject(),
    ...pieces,
    version: PROJECT_FILE_VERSION,
    videoSourceFilenames: sources.map(moveIn),
    cameraVideoFilename: camera ? moveIn(camera) : null,
    voiceoverFilenames: [],
    imageOverlayFilenames: {},
    fillerImageFilenames: {},
  };
  writeFileSync(path.join(projectDir, 'project.json'), JSON.stringify(project));
  return projectDir;
}
