import { mkdir, readdir, stat } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';

export interface FileEntry {
  name: string;
  path: string;
  isFolder: boolean;
  bytes: number;
  modifiedMs: number;
}

export interface FolderListing {
  path: string;
  /** The parent folder's path, or null for the root. */
  parent: string | null;
  entries: FileEntry[];
}

const byName = new Intl.Collator('en', { numeric: true, sensitivity: 'base' });

/** A project is a folder, but a person sees it as one file. */
const isBundle = (name: string) => name.endsWith('.lumarek');

async function describe(folder: string, name: string): Promise<FileEntry | null> {
  const filePath = path.join(folder, name);
  const stats = await stat(filePath).catch(() => null);
  if (!stats) return null;
  const isFolder = stats.isDirectory() && !isBundle(name);
  return { name, path: filePath, isFolder, bytes: stats.size, modifiedMs: stats.mtimeMs };
}

/**
 * Lists a folder. A file's path gives the folder that contains it, and a missing path the nearest existing parent,
 * which may be a project.
 */
export async function listFolder(startPath: string): Promise<FolderListing> {
  let folder = path.resolve(startPath || os.homedir());
  if (isBundle(folder)) folder = path.dirname(folder);
  while (!(await stat(folder).catch(() => null))?.isDirectory()) folder = path.dirname(folder);
  const names = await readdir(folder);
  const entries = (await Promise.all(names.map((name) => describe(folder, name)))).filter((entry) => entry !== null);
  entries.sort((one, other) => Number(other.isFolder) - Number(one.isFolder) || byName.compare(one.name, other.name));
  return { path: folder, parent: folder === path.dirname(folder) ? null : path.dirname(folder), entries };
}

export async function makeFolder(parent: string, name: string): Promise<string> {
  if (name === '' || name !== path.basename(name)) throw new Error(`"${name}" can't be the name of a folder.`);
  const folder = path.join(parent, name);
  await mkdir(folder);
  return folder;
}

/** Returns the folders of the chooser's sidebar, as far as they exist. */
export async function usualFolders(): Promise<{ name: string; path: string }[]> {
  const home = os.homedir();
  const candidates = [
    { name: 'Home', path: home },
    ...['Desktop', 'Documents', 'Downloads', 'Pictures', 'Movies'].map((name) => ({
      name,
      path: path.join(home, name),
    })),
    { name: 'Temporary', path: os.tmpdir() },
  ];
  const exists = await Promise.all(candidates.map(({ path }) => stat(path).then(Boolean, () => false)));
  return candidates.filter((_, index) => exists[index]);
}
