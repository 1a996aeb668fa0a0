/** Lets pages write, move and delete files, but only in folders to which the main process has given them access. */
import { lstat, mkdir, rename, rm, unlink } from 'node:fs/promises';
import path from 'node:path';
import { copyFileAtomic } from '../shell/files/copy-to-disk';
import { assertManagedWritePath } from '../shell/files/managed-paths';
import { persistTempAsset } from '../shell/files/temporary-assets';
import { writeFileAtomic } from '../shell/files/write-file-atomic';
import { assertAbsolutePath, assertArrayBufferLike, assertNonEmptyString } from '../shell/ipc/argument-validators';
import { registerIpc } from '../shell/ipc/register-ipc';
import { isBeingExported, untilExported } from './media-in-use';

/** Returns the real path of a file that a page wants to write. Throws if pages have no access to it. */
export const assertWritablePath = async (value: unknown, label: string): Promise<string> =>
  assertManagedWritePath(assertAbsolutePath(value, label), label);

async function writeBinaryFile(filePath: unknown, data: unknown): Promise<void> {
  const writablePath = await assertWritablePath(filePath, 'filePath');
  await writeFileAtomic(writablePath, new Uint8Array(assertArrayBufferLike(data, 'data')));
}

/**
 * Deletes a file, or a symbolic link without its target. Errors are ignored. If an export is reading the file, it is
 * deleted later, without making the caller wait.
 */
async function deleteFilePath(value: unknown): Promise<void> {
  const filePath = path.resolve(assertAbsolutePath(value, 'filePath'));
  await assertManagedWritePath(filePath, 'filePath');
  const folder = await assertManagedWritePath(path.dirname(filePath), 'filePath');
  const deleteNow = () => unlink(path.join(folder, path.basename(filePath))).catch(() => {});
  if (isBeingExported(filePath)) void untilExported(filePath).then(deleteNow);
  else await deleteNow();
}

/** Moves a finished file to its final path. If this fails, the file is still complete under one of the two names. */
async function promoteFile(tempPath: unknown, finalPath: unknown): Promise<void> {
  const from = await assertWritablePath(tempPath, 'tempPath');
  const to = await assertWritablePath(finalPath, 'finalPath');
  // Refuses folders. Moving one would also move the symbolic links in it, possibly to a path that another request has
  // just checked.
  if (!(await lstat(from)).isFile()) throw new Error('tempPath must be a file.');
  await mkdir(path.dirname(to), { recursive: true });
  try {
    await rename(from, to);
  } catch (error) {
    const isOnOtherDisk = (error as NodeJS.ErrnoException).code === 'EXDEV';
    if (!isOnOtherDisk) throw error;
    await copyFileAtomic(from, to);
    // Ignores that the original couldn't be deleted, because the copy is complete.
    await rm(from, { force: true }).catch(() => {});
  }
}

export function registerFileStore(): void {
  registerIpc('file:write-binary', (_event, filePath, data) => writeBinaryFile(filePath, data));
  registerIpc('file:delete-path', (_event, filePath) => deleteFilePath(filePath));
  registerIpc('file:promote', (_event, tempPath, finalPath) => promoteFile(tempPath, finalPath));
  registerIpc('asset:persist-temp', (_event, filename, data) =>
    persistTempAsset(assertNonEmptyString(filename, 'filename'), new Uint8Array(assertArrayBufferLike(data, 'data'))),
  );
}
