/** Handles the names of the files in a project's assets folder. */
import { randomUUID } from 'node:crypto';
import { readdir, rm } from 'node:fs/promises';
import path from 'node:path';

/**
 * Keys of a document whose values are file names. Other texts, such as captions, may look like file names but must not
 * change.
 */
const assetKey = /(Filenames?|Url)$|^src$/;

/** Returns a unique prefix for all files of one save, so that no save overwrites files of the previous document. */
export const createGenerationPrefix = () => `g-${randomUUID().slice(0, 12)}-`;

export const isGeneratedAssetName = (name: string) => /^g-[0-9a-f]{8}-[0-9a-f]{3}-./.test(name);

export function replaceAssetNames(value: unknown, finalNames: Map<string, string>, namesFiles = false): unknown {
  if (typeof value === 'string') return (namesFiles && finalNames.get(value)) || value;
  if (Array.isArray(value)) return value.map((item) => replaceAssetNames(item, finalNames, namesFiles));
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [
      key,
      replaceAssetNames(item, finalNames, namesFiles || assetKey.test(key)),
    ]),
  );
}

export function collectTexts(value: unknown, texts = new Set<string>()): Set<string> {
  if (typeof value === 'string') texts.add(value);
  else if (typeof value === 'object' && value !== null)
    for (const item of Object.values(value)) collectTexts(item, texts);
  return texts;
}

export async function listFileNames(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  return entries.filter((entry) => entry.isFile()).map(({ name }) => name);
}

export async function deleteFiles(folder: string, isUnwanted: (name: string) => boolean): Promise<void> {
  const names = (await listFileNames(folder)).filter(isUnwanted);
  await Promise.all(names.map((name) => rm(path.join(folder, name), { force: true })));
}
