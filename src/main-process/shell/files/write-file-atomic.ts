import { randomUUID } from 'node:crypto';
import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { mkdir, rename, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';

/**
 * Returns a hidden name in the same folder. It is random, because a project from somebody else could contain a link
 * with a predictable name, through which the file would be written. Long names are shortened to the limit of 255 bytes.
 */
function temporaryPathFor(filePath: string): string {
  const { dir, base } = path.parse(filePath);
  return path.join(dir, `.${base.slice(0, 60)}.${randomUUID()}.tmp`);
}

/**
 * Replaces a file atomically: after a crash, it has either the old or the new content. If writing fails, the old file
 * is unchanged.
 */
export function writeFileAtomicSync(filePath: string, content: string | Uint8Array): void {
  mkdirSync(path.dirname(filePath), { recursive: true });
  const temporaryPath = temporaryPathFor(filePath);
  try {
    // Flushes the content to the disk, because the rename could otherwise reach the disk before it.
    writeFileSync(temporaryPath, content, { flush: true });
    renameSync(temporaryPath, filePath);
  } finally {
    try {
      rmSync(temporaryPath, { force: true });
    } catch {
      // Ignores that the temporary file couldn't be deleted, since it is harmless and the original error is more
      // important.
    }
  }
}

export async function replaceFile(filePath: string, write: (temporaryPath: string) => Promise<void>): Promise<void> {
  await mkdir(path.dirname(filePath), { recursive: true });
  const temporaryPath = temporaryPathFor(filePath);
  try {
    await write(temporaryPath);
    await rename(temporaryPath, filePath);
  } finally {
    await rm(temporaryPath, { force: true }).catch(() => {});
  }
}

/** Replaces a file atomically without blocking the process. */
export const writeFileAtomic = (filePath: string, content: string | Uint8Array): Promise<void> =>
  replaceFile(filePath, (temporaryPath) => writeFile(temporaryPath, content, { flush: true }));
