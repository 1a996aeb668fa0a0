import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';

/**
 * Replaces a whole file: whenever the process or the machine stops, a reader finds the old content or the new
 * one, complete. A failure leaves the old file as it was.
 */
export function writeFileAtomicSync(filePath: string, content: string | Uint8Array): void {
  mkdirSync(path.dirname(filePath), { recursive: true });
  const temporaryPath = `${filePath}.${process.pid}.${Date.now()}.tmp`;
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
