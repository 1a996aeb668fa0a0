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

/** Resolves the folder of a path, but not the entry itself: deleting a symbolic link must not affect its target. */
export function resolveEntry(entryPath: string): string {
  const { dir, base } = path.parse(path.resolve(entryPath));
  return path.join(resolveFolder(dir), base);
}

/** Whether a path is in one of the application's temporary folders, where it may delete files. */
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

/** Returns the temporary files whose paths are anywhere in a record, without duplicates. */
export const recoveryOwnedPathsFromPayload = (payload: unknown): string[] => [
  ...new Set(collectTemporaryPaths(payload)),
];

function toFilePath(address: string): string[] {
  try {
    return address.startsWith('lumarek-file:') ? [fileURLToPath(address.slice('lumarek-'.length))] : [];
  } catch {
    // Ignores a text that isn't a valid URL, such as a caption that only looks like one.
    return [];
  }
}

/** Returns the temporary files whose URLs are in a document, such as an imported desktop wallpaper. */
export const listTemporaryPictures = (document: unknown): string[] =>
  [...collectTexts(document)].flatMap(toFilePath).flatMap(collectTemporaryPaths);
