/** Checks files that a page wants to read although they may be outside the folders that pages may access. */
import { realpath, stat } from 'node:fs/promises';
import path from 'node:path';
import { services } from '../../services';
import { assertAbsolutePath } from '../ipc/argument-validators';
import { extensionOf } from './content-types';
import { assertManagedReadPath, isManagedReadPath } from './managed-paths';
import { copyPathToTempAsset } from './temporary-assets';

/** File types that are copied into a readable folder if a page names them: media that users open. */
const COPIED_EXTENSIONS = {
  video: ['.mp4', '.mov', '.m4v', '.webm', '.avi', '.mkv'],
  png: ['.png'],
};

export const isVideoPath = (filePath: string) => COPIED_EXTENSIONS.video.includes(extensionOf(filePath));
const isRegularFile = async (filePath: string) => (await stat(filePath)).isFile();

export async function assertManagedPngReadPath(value: unknown, label: string): Promise<string> {
  const realPath = await assertManagedReadPath(assertAbsolutePath(value, label), label);
  if (extensionOf(realPath) !== '.png') throw new Error(`${label} must be a PNG file.`);
  if (!(await isRegularFile(realPath))) throw new Error(`${label} must be a file.`);
  return realPath;
}

/**
 * Checks a path that a page wants to read. Also accepts files in the list of recent files, which may be in folders that
 * only an earlier run could access.
 */
export async function assertDashboardReceiptReadPath(value: unknown, label: string): Promise<string> {
  const filePath = assertAbsolutePath(value, label);
  // Resolves ".." in the path's text, because after a symbolic link it would lead elsewhere on disk.
  const receiptPath = path.resolve(filePath);
  try {
    return await assertManagedReadPath(filePath, label);
  } catch (refusal) {
    if (!services.receipts.ownsFile(receiptPath)) throw refusal;
  }
  try {
    return await realpath(receiptPath);
  } catch (error) {
    // Reads the list of recent files again, which removes entries whose file is missing.
    void services.receipts.list();
    throw error;
  }
}

/** Files that are being copied, by source path, so that repeated requests wait for the same copy. */
const copies = new Map<string, Promise<string>>();

function copyOnce(sourcePath: string, name: string): Promise<string> {
  const copy = copies.get(sourcePath) ?? copyPathToTempAsset(sourcePath, name);
  copies.set(sourcePath, copy);
  const forget = () => copies.delete(sourcePath);
  copy.then(forget, forget);
  return copy;
}

/** Returns the file's real path if pages may read it, or else the path of a readable copy. */
export async function copyIntoManagedTempIfNeeded(
  value: unknown,
  label: string,
  kind: keyof typeof COPIED_EXTENSIONS = 'video',
): Promise<string> {
  const filePath = assertAbsolutePath(value, label);
  if (await isManagedReadPath(filePath)) return assertManagedReadPath(filePath, label);
  const realPath = await realpath(filePath);
  if (!COPIED_EXTENSIONS[kind].includes(extensionOf(realPath)) || !(await isRegularFile(realPath))) {
    throw new Error(
      `${label} must be a ${kind === 'png' ? 'PNG' : 'video'} file (${COPIED_EXTENSIONS[kind].join(', ')}).`,
    );
  }
  return copyOnce(realPath, path.basename(filePath));
}
