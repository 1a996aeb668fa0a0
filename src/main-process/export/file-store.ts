/** The files that pages write, move and delete. Each must lie in a folder that the main process has opened to them. */
import { lstat, mkdir, rename, rm, unlink } from 'node:fs/promises';
import path from 'node:path';
import { copyFileAtomic } from '../shell/files/copy-to-disk';
import { assertManagedWritePath } from '../shell/files/managed-paths';
import { persistTempAsset } from '../shell/files/temporary-assets';
import { writeFileAtomic } from '../shell/files/write-file-atomic';
import { assertAbsolutePath, assertArrayBufferLike, assertNonEmptyString } from '../shell/ipc/argument-validators';
import { registerIpc } from '../shell/ipc/register-ipc';
import { isBeingExported, untilExported } from './media-in-use';

/** The real place of a path that a page wants to write to. */
export const assertWritablePath = async (value: unknown, label: string): Promise<string> =>
  assertManagedWritePath(assertAbsolutePath(value, label), label);

async function writeBinaryFile(filePath: unknown, data: unknown): Promise<void> {
  const writablePath = await assertWritablePath(filePath, 'filePath');
  await writeFileAtomic(writablePath, new Uint8Array(assertArrayBufferLike(data, 'data')));
}

/**
 * Deletes a link itself, not what it points to. A file that is gone already, or can't be deleted, is no failure. One that
 * an export reads is deleted after it, and nobody has to wait for that.
 */
async function deleteFilePath(value: unknown): Promise<void> {
  const filePath = path.resolve(assertAbsolutePath(value, 'filePath'));
  await assertManagedWritePath(filePath, 'filePath');
  const folder = await assertManagedWritePath(path.dirname(filePath), 'filePath');
  const deleteNow = () => unlink(path.join(folder, path.basename(filePath))).catch(() => {});
  if (isBeingExported(filePath)) void untilExported(filePath).then(deleteNow);
  else await deleteNow();
}

/** Gives a finished file its final name. Whatever fails, the file is whole under one of its two names. */
async function promoteFile(tempPath: unknown, finalPath: unknown): Promise<void> {
  const from = await assertWritablePath(tempPath, 'tempPath');
  const to = await assertWritablePath(finalPath, 'finalPath');
  // A folder would take its links along, to paths that another request has just found to be safe.
  if (!(await lstat(from)).isFile()) throw new Error('tempPath must be a file.');
  await mkdir(path.dirname(to), { recursive: true });
  try {
    await rename(from, to);
  } catch (error) {
    const isOnOtherDisk = (error as NodeJS.ErrnoException).code === 'EXDEV';
    if (!isOnOtherDisk) throw error;
    await copyFileAtomic(from, to);
    // The file has arrived: a leftover must not make that a failure.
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
