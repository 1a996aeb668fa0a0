import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { appState } from './app-state';

/**
 * Reads a JSON file that the build has written next to the main process's scripts. Returns an empty object if it is
 * missing or damaged.
 */
export function readBuildSettings(fileName: string, scriptsFolder = import.meta.dirname): Record<string, unknown> {
  const folders = [scriptsFolder, ...(appState.isDev ? [path.resolve('src/main-process')] : [])];
  const filePath = folders.map((folder) => path.join(folder, fileName)).find(existsSync);
  try {
    return (filePath && JSON.parse(readFileSync(filePath, 'utf8'))) || {};
  } catch {
    return {};
  }
}
