import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { mkdir, rename, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';

let lastWriteNumber = 0;

const temporaryPathFor = (filePath: string) => `${filePath}.${process.pid}.${++lastWriteNumber}.tmp`;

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

/** The same without holding up the process. */
export async function writeFileAtomic(filePath: string, content: string | Uint8Array): Promise<void> {
  await mkdir(path.dirname(filePath), { recursive: true });
  const temporaryPath = temporaryPathFor(filePath);
  try {
    await writeFile(temporaryPath, content, { flush: true });
    await rename(temporaryPath, filePath);
  } finally {
    await rm(temporaryPath, { force: true }).catch(() => {});
  }
}
