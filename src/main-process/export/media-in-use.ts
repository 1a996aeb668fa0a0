/**
 * The media that exports read. An export goes on when its editor has closed, so whoever deletes the editor's files waits
 * for its end.
 */
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { isJsonObject } from '#contracts/base/json';
import type { ReleaseMedia } from '../services';

interface MediaReader {
  readonly paths: readonly string[];
  /** Whether it has succeeded. */
  readonly ended: Promise<boolean>;
}

const readers = new Set<MediaReader>();
/**
 * An editor that is just closing no longer hears that its export or share has failed, and would give up the recording,
 * which is all that is left.
 */
const UNHEARD_FAILURE_MS = 1000;
/** Those that read nothing more, but have failed just now, or may still fail: shares that are rendered and not published. */
const unpublished = new Set<MediaReader>();

/** A request's check leaves a manifest of another shape as it is. */
export function listAssetPaths(assetManifest: unknown, isWanted = (_entry: Record<string, unknown>) => true): string[] {
  if (!isJsonObject(assetManifest) || !Array.isArray(assetManifest.entries)) return [];
  return assetManifest.entries.flatMap((entry) =>
    isJsonObject(entry) && typeof entry.durableSource === 'string' && isWanted(entry) ? entry.durableSource : [],
  );
}

/** To be called as soon as an export is asked for. */
export function holdMedia(assetManifest: unknown): ReleaseMedia {
  let end = (_hasSucceeded: boolean) => {};
  const ended = new Promise<boolean>((resolve) => {
    end = resolve;
  });
  const reader = { paths: listAssetPaths(assetManifest), ended };
  readers.add(reader);
  return (hasSucceeded, wasCancelled = false) => {
    readers.delete(reader);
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

/** Whether an export reads this file, or something in this folder. */
export const isBeingExported = (entryPath: string): boolean => findReader(entryPath) !== undefined;

const findUnfinished = (entryPath: string) => findReader(entryPath, [...readers, ...unpublished]);

/** Whether an export or a share of this file may still fail. */
export const isExportUnfinished = (entryPath: string): boolean => findUnfinished(entryPath) !== undefined;

/** Resolves once no export or share needs the file any more: to false when one that did has failed. */
export async function untilExported(filePath: string): Promise<boolean> {
  let isExported = true;
  for (let reader = findUnfinished(filePath); reader; reader = findUnfinished(filePath)) {
    isExported = (await reader.ended) && isExported;
  }
  return isExported;
}
