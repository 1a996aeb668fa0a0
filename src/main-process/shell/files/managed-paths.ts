/**
 * Managed roots: the folders that the main process has opened to pages. A path that a page names is read or
 * written only inside one of them, judged by its real place on disk. Callers go on with the path they get back.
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

/** The real place that a path has or will have: its deepest existing folder's, followed by the missing names. */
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
      // Writing to such a link creates its target, which can lie anywhere.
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
 * Fails with the file system's error, `ENOENT` among them, when the path does not exist. A project from someone else may
 * hold a named pipe or a device, from which nobody would ever finish reading.
 */
export async function assertManagedReadPath(candidate: string, label: string): Promise<string> {
  const realPath = await realpath(candidate);
  if (!isInsideAny(readableRoots, realPath)) throw new Error(`${label} is outside managed readable roots.`);
  const facts = await stat(realPath);
  if (!facts.isFile() && !facts.isDirectory()) throw new Error(`${label} must be a file.`);
  return realPath;
}

/** The path need not exist yet. */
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

/**
 * Confines a path to one folder, registered or not. For paths that the main process will delete: any writable
 * root, a project bundle for instance, would be too broad.
 */
export async function assertPathWithinRoot(candidate: string, root: string, label: string): Promise<string> {
  const [realPath, realRoot] = await Promise.all([resolvePathForWrite(candidate), resolvePathForWrite(root)]);
  if (!isSameOrDescendant(realPath, realRoot)) throw new Error(`${label} is outside its required root.`);
  return realPath;
}
