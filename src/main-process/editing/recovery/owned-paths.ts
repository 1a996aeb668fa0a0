import { realpathSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { getMediaTempRoot, getRecordingsTempDir, getTempAssetRoot } from '../../shell/files/managed-folders';
import { collectTexts } from '../projects/asset-names';

const MAX_VISITED_ENTRIES = 200;

function resolveFolder(folder: string): string {
  try {
    return realpathSync(folder);
  } catch {
    return path.resolve(folder);
  }
}

/** Where an entry really lies. A link stays the link that it is: deleting it leaves its target alone. */
export function resolveEntry(entryPath: string): string {
  const { dir, base } = path.parse(path.resolve(entryPath));
  return path.join(resolveFolder(dir), base);
}

/** Whether a path lies inside one of the application's own temporary folders, where it may delete things. */
export function isLumarekTemporaryPath(candidate: string): boolean {
  if (!path.isAbsolute(candidate)) return false;
  const entry = resolveEntry(candidate);
  const roots = [getRecordingsTempDir(), getTempAssetRoot(), getMediaTempRoot()];
  return roots.some((root) => entry.startsWith(resolveFolder(root) + path.sep));
}

function collectTemporaryPaths(value: unknown): string[] {
  if (typeof value === 'string') return isLumarekTemporaryPath(value) ? [resolveEntry(value)] : [];
  if (typeof value !== 'object' || value === null) return [];
  return Object.values(value).slice(0, MAX_VISITED_ENTRIES).flatMap(collectTemporaryPaths);
}

/** The temporary files that a record names, each once. */
export const recoveryOwnedPathsFromPayload = (payload: unknown): string[] => [
  ...new Set(collectTemporaryPaths(payload)),
];

function toFilePath(address: string): string[] {
  try {
    return address.startsWith('lumarek-file:') ? [fileURLToPath(address.slice('lumarek-'.length))] : [];
  } catch {
    // A caption may begin like an address.
    return [];
  }
}

/** The temporary files that a document shows by their addresses, such as an imported desktop wallpaper. */
export const listTemporaryPictures = (document: unknown): string[] =>
  [...collectTexts(document)].flatMap(toFilePath).flatMap(collectTemporaryPaths);
