import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { appState } from './app-state';

/** What the build left in a JSON file beside the main-process scripts; nothing when there is none or it is damaged. */
export function readBuildSettings(fileName: string, scriptsFolder = import.meta.dirname): Record<string, unknown> {
  const folders = [scriptsFolder, ...(appState.isDev ? [path.resolve('src/main-process')] : [])];
  const filePath = folders.map((folder) => path.join(folder, fileName)).find(existsSync);
  try {
    return (filePath && JSON.parse(readFileSync(filePath, 'utf8'))) || {};
  } catch {
    return {};
  }
}
