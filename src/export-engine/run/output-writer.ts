import type { FileOutputTarget } from '#contracts/export/export-job';
import type { PageBridge } from '#contracts/page-bridge';
import { throwIfAborted } from '../abort';

const PIECE_BYTES = 8 * 1024 * 1024;
const PIECES_AT_ONCE = 2;

export type ExportOutputTarget = FileOutputTarget | { kind: 'memory' };

export type VideoExportResult =
  { kind: 'file'; filePath: string; fileSizeBytes: number } | { kind: 'memory'; blob: Blob };

/** Methods with which the main process writes files for a page. */
export type ExportOutputBridge = Pick<
  PageBridge,
  | 'openExportOutput'
  | 'writeExportOutput'
  | 'finalizeExportOutput'
  | 'abortExportOutput'
  | 'promoteFile'
  | 'deleteFilePath'
>;

/** Writes an exported video to its file. Without a bridge to the main process, the video stays in memory. */
export async function writeExportResultToTarget(
  bytes: ArrayBuffer,
  target: ExportOutputTarget,
  bridge: ExportOutputBridge | undefined,
  signal?: AbortSignal,
): Promise<VideoExportResult> {
  if (target.kind !== 'file' || !bridge) return { kind: 'memory', blob: new Blob([bytes], { type: 'video/mp4' }) };
  const token = await bridge.openExportOutput(target.tempPath);
  try {
    for (let position = 0; position < bytes.byteLength; ) {
      throwIfAborted(signal);
      const writes: Promise<void>[] = [];
      for (; writes.length < PIECES_AT_ONCE && position < bytes.byteLength; position += PIECE_BYTES) {
        writes.push(bridge.writeExportOutput(token, position, bytes.slice(position, position + PIECE_BYTES)));
      }
      await Promise.all(writes);
    }
    await bridge.finalizeExportOutput(token);
  } catch (error) {
    await bridge.abortExportOutput(token).catch(() => {});
    throw error;
  }
  // Last check for a cancel: after this point, an older file of the same name is replaced.
  throwIfAborted(signal);
  await bridge.promoteFile(target.tempPath, target.finalPath);
  return { kind: 'file', filePath: target.finalPath, fileSizeBytes: bytes.byteLength };
}
