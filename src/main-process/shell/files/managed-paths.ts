/**
 * Manages the folders that pages may access. Every path from a page must be inside one of them, after symbolic links
 * are resolved. Callers must continue with the returned path.
 */
import { readlink, realpath, stat } from 'node:fs/promises';
import path from 'node:path';

const readableRoots = new Set<string>();
const writableRoots = new Set<string>();

const isSameOrDescendant = (candidate: string, root: string) =>
  candidate === root || candidate.startsWith(root + path.sep);

const isInsideAny = (roots: Set<string>, candidate: string) =>
  [...roots].some((root) => isSameOrDescendant(candidate, root));

const isLink = (candidate: string) =>
  readlink(candidate).then(
    () => true,
    () => false,
  );

/**
 * Resolves the real path of a file that may not exist yet: the real path of its deepest existing folder and the
 * remaining names.
 */
export async function resolvePathForWrite(candidate: string): Promise<string> {
  const missingNames: string[] = [];
  let existing = path.resolve(candidate);
  while (true) {
    try {
      return path.join(await realpath(existing), ...missingNames);
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      const parent = path.dirname(existing);
      if ((code !== 'ENOENT' && code !== 'ENOTDIR') || parent === existing) throw error;
      // Refuses a symbolic link to a missing file. Writing to it would create its target, which can be anywhere.
      if (await isLink(existing)) {
        throw new Error(`"${existing}" is a link to something that does not exist. Remove the link and try again.`);
      }
      missingNames.unshift(path.basename(existing));
      existing = parent;
    }
  }
}

async function register(folderPath: string, ...access: Set<string>[]): Promise<string> {
  const root = await resolvePathForWrite(folderPath);
  for (const roots of access) roots.add(root);
  return root;
}

export const registerManagedRoot = (folderPath: string) => register(folderPath, readableRoots, writableRoots);
export const registerManagedReadableRoot = (folderPath: string) => register(folderPath, readableRoots);
export const registerManagedWritableRoot = (folderPath: string) => register(folderPath, writableRoots);

/**
 * Checks a path for reading. Throws the file system's error, such as `ENOENT`, if it doesn't exist. Named pipes and
 * devices are refused, since reading from them might never end.
 */
export async function assertManagedReadPath(candidate: string, label: string): Promise<string> {
  const realPath = await realpath(candidate);
  if (!isInsideAny(readableRoots, realPath)) throw new Error(`${label} is outside managed readable roots.`);
  const facts = await stat(realPath);
  if (!facts.isFile() && !facts.isDirectory()) throw new Error(`${label} must be a file.`);
  return realPath;
}

/** Checks a path for writing. It need not exist yet. */
export async function assertManagedWritePath(candidate: string, label: string): Promise<string> {
  const realPath = await resolvePathForWrite(candidate);
  if (!isInsideAny(writableRoots, realPath)) throw new Error(`${label} is outside managed writable roots.`);
  return realPath;
}

const succeeds = (check: Promise<unknown>) =>
  check.then(
    () => true,
    () => false,
  );

export const isManagedReadPath = (candidate: string) => succeeds(assertManagedReadPath(candidate, 'path'));
export const isManagedWritePath = (candidate: string) => succeeds(assertManagedWritePath(candidate, 'path'));

/** Checks that a path is inside one particular folder. Used for paths to delete. */
export async function assertPathWithinRoot(candidate: string, root: string, label: string): Promise<string> {
  const [realPath, realRoot] = await Promise.all([resolvePathForWrite(candidate), resolvePathForWrite(root)]);
  if (!isSameOrDescendant(realPath, realRoot)) throw new Error(`${label} is outside its required root.`);
  return realPath;
}
