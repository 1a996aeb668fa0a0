import type { PickedFile } from '../bridge/messages';

const pathByFile = new Map<string, string>();

const keyOf = ({ name, size, lastModified }: Omit<PickedFile, 'path'>) => JSON.stringify([name, size, lastModified]);

export function rememberPickedFiles(files: PickedFile[]): void {
  for (const file of files) pathByFile.set(keyOf(file), file.path);
}

export const webUtils = {
  /** The file's path, or an empty text for a file that the page created itself. */
  getPathForFile(file: File): string {
    if (!(file instanceof File)) throw new TypeError('getPathForFile expects a File.');
    return pathByFile.get(keyOf(file)) ?? '';
  },
};
