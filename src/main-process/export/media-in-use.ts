/**
 * Tracks the media files that exports are reading. An export continues after its editor has closed, so the editor's
 * files must not be deleted before it ends.
 */
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { isJsonObject } from '#contracts/base/json';
import type { ReleaseMedia } from '../services';

interface MediaReader {
  readonly paths: readonly string[];
  /** Resolves at the end of the export, with true if it has succeeded. */
  readonly ended: Promise<boolean>;
}

const readers = new Set<MediaReader>();
/**
 * How long a failed export still counts as unfinished. An editor that is closing doesn't receive the failure, and would
 * delete the recording, although nothing else is left.
 */
const UNHEARD_FAILURE_MS = 1000;
/** Exports that no longer read files but may still fail, such as rendered shares that aren't published yet. */
const unpublished = new Set<MediaReader>();

/**
 * Returns the paths of all files in an export's list of assets. Accepts any structure, because the list isn't checked
 * before.
 */
export function listAssetPaths(assetManifest: unknown, isWanted = (_entry: Record<string, unknown>) => true): string[] {
  if (!isJsonObject(assetManifest) || !Array.isArray(assetManifest.entries)) return [];
  return assetManifest.entries.flatMap((entry) =>
    isJsonObject(entry) && typeof entry.durableSource === 'string' && isWanted(entry) ? entry.durableSource : [],
  );
}

/** Protects an export's media files from deletion. Call this as soon as the export is requested. */
export function holdMedia(assetManifest: unknown): ReleaseMedia {
  let end = (_hasSucceeded: boolean) => {};
  const ended = new Promise<boolean>((resolve) => {
    end = resolve;
  });
  const reader = { paths: listAssetPaths(assetManifest), ended };
  readers.add(reader);
  return (hasSucceeded, wasCancelled = false) => {
    // Does nothing if the export's files are already released, as at the end of a cancelled export.
    if (!readers.delete(reader)) return;
    if (hasSucceeded === true || wasCancelled) return end(hasSucceeded === true);
    unpublished.add(reader);
    void Promise.resolve(hasSucceeded).then(async (isPublished) => {
      if (!isPublished) await sleep(UNHEARD_FAILURE_MS, undefined, { ref: false });
      unpublished.delete(reader);
      end(isPublished);
    });
  };
}

const findReader = (entryPath: string, group: Iterable<MediaReader> = readers) =>
  [...group].find(({ paths }) => paths.some((each) => each === entryPath || each.startsWith(entryPath + path.sep)));

export const isAnyMediaExported = (): boolean => readers.size > 0;

/** Whether an export is reading this file or a file in this folder. */
export const isBeingExported = (entryPath: string): boolean => findReader(entryPath) !== undefined;

const findUnfinished = (entryPath: string) => findReader(entryPath, [...readers, ...unpublished]);

/** Whether an export or share of this file may still fail. */
export const isExportUnfinished = (entryPath: string): boolean => findUnfinished(entryPath) !== undefined;

/** Resolves once no export or share needs the file. The result is false if any of them has failed. */
export async function untilExported(filePath: string): Promise<boolean> {
  let isExported = true;
  for (let reader = findUnfinished(filePath); reader; reader = findUnfinished(filePath)) {
    isExported = (await reader.ended) && isExported;
  }
  return isExported;
}
