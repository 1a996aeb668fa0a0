/** Checks for files that a page wants to read although they may lie outside every managed root. */
import { realpath, stat } from 'node:fs/promises';
import path from 'node:path';
import { services } from '../../services';
import { assertAbsolutePath } from '../ipc/argument-validators';
import { extensionOf } from './content-types';
import { assertManagedReadPath, isManagedReadPath } from './managed-paths';
import { copyPathToTempAsset } from './temporary-assets';

/** What may be copied into a readable root when a page names it: media that the user opens, and nothing else. */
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

/** Admits the recents' own files too: they may lie in a folder that an earlier run was allowed to write to. */
export async function assertDashboardReceiptReadPath(value: unknown, label: string): Promise<string> {
  const filePath = assertAbsolutePath(value, label);
  // After a link, ".." leads elsewhere on disk than it does in the text.
  const receiptPath = path.resolve(filePath);
  try {
    return await assertManagedReadPath(filePath, label);
  } catch (refusal) {
    if (!services.receipts.ownsFile(receiptPath)) throw refusal;
  }
  try {
    return await realpath(receiptPath);
  } catch (error) {
    // Listing drops the recents whose file is gone.
    void services.receipts.list();
    throw error;
  }
}

/** By the path of their source. Whoever asks again while a long video is copied waits for the same copy. */
const copies = new Map<string, Promise<string>>();

function copyOnce(sourcePath: string, name: string): Promise<string> {
  const copy = copies.get(sourcePath) ?? copyPathToTempAsset(sourcePath, name);
  copies.set(sourcePath, copy);
  const forget = () => copies.delete(sourcePath);
  copy.then(forget, forget);
  return copy;
}

/** Gives the file's real path if pages may read it there, and else that of a copy which they may read. */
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
