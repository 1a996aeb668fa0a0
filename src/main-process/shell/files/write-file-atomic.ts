import { randomUUID } from 'node:crypto';
import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { mkdir, rename, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';

/**
 * Hidden, for it may lie in a folder of the user's. Random, or a project from someone else could hold a link of that
 * name, and the write would follow it. Only the start of a long name fits in: names end at 255 bytes.
 */
function temporaryPathFor(filePath: string): string {
  const { dir, base } = path.parse(filePath);
  return path.join(dir, `.${base.slice(0, 60)}.${randomUUID()}.tmp`);
}

/**
 * Replaces a whole file: whenever the process or the machine stops, a reader finds the old content or the new
 * one, complete. A failure leaves the old file as it was.
 */
export function writeFileAtomicSync(filePath: string, content: string | Uint8Array): void {
  mkdirSync(path.dirname(filePath), { recursive: true });
  const temporaryPath = temporaryPathFor(filePath);
  try {
    // Without the flush, the rename can reach the disk before the content does.
    writeFileSync(temporaryPath, content, { flush: true });
    renameSync(temporaryPath, filePath);
  } finally {
    try {
      rmSync(temporaryPath, { force: true });
    } catch {
      // What is left over is harmless, and the write's own failure says more.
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

/** The same without holding up the process. */
export const writeFileAtomic = (filePath: string, content: string | Uint8Array): Promise<void> =>
  replaceFile(filePath, (temporaryPath) => writeFile(temporaryPath, content, { flush: true }));
