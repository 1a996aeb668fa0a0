import { stat } from 'node:fs/promises';
import path from 'node:path';

const LUMAREK_PROJECT_EXTENSION = '.lumarek';

export const isLumarekProjectPath = (folderPath: string): boolean =>
  path.basename(folderPath).toLowerCase().endsWith(LUMAREK_PROJECT_EXTENSION);

export const isFile = (filePath: string): Promise<boolean> =>
  stat(filePath).then(
    (facts) => facts.isFile(),
    () => false,
  );

/** A folder that the recording editor can open. */
export const isRecordingProjectBundle = async (folderPath: string): Promise<boolean> =>
  isLumarekProjectPath(folderPath) && isFile(path.join(folderPath, 'project.json'));
