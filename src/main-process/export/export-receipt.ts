import { mkdir, rm } from 'node:fs/promises';
import path from 'node:path';
import type { ExportJobSnapshot } from '#contracts/export/export-job';
import { services } from '../services';
import { getReceiptThumbnailDir, getShareExportTempRoot } from '../shell/files/managed-folders';
import { assertPathWithinRoot } from '../shell/files/managed-paths';
import { extractShareThumbnail } from './video-thumbnail';

/**
 * Whether a video was exported for a share. Such a video is deleted after its upload, and the library lists the link
 * instead.
 */
const isShareExport = (outputPath: string) =>
  assertPathWithinRoot(outputPath, getShareExportTempRoot(), 'outputPath').then(
    () => true,
    () => false,
  );

async function makeThumbnail({ jobId, outputPath }: ExportJobSnapshot): Promise<string | null> {
  const thumbnailPath = path.join(getReceiptThumbnailDir(), `${jobId}.jpg`);
  try {
    await mkdir(path.dirname(thumbnailPath), { recursive: true });
    const result = await extractShareThumbnail(outputPath, thumbnailPath);
    if (result.succeeded) return thumbnailPath;
    console.error('[receipts] thumbnail extraction failed:', result.errorMessage);
  } catch (error) {
    console.error('[receipts] thumbnail extraction threw:', error);
  }
  return null;
}

/** Adds a finished export to the library's recent items. Never throws. */
export async function recordExportReceipt(snapshot: ExportJobSnapshot): Promise<void> {
  const { jobId, outputPath } = snapshot;
  try {
    if (await isShareExport(outputPath)) return;
    // Adds the video before its thumbnail exists. If the application quit in between, the video would never appear in
    // the library.
    const { id } = services.receipts.add({
      id: jobId,
      kind: 'recording',
      filePath: outputPath,
      thumbnailPath: null,
      // Stores only a number, because another value would make the stored item unreadable.
      durationMs: typeof snapshot.durationMs === 'number' ? snapshot.durationMs : null,
      title: path.parse(outputPath).name || 'Recording',
      createdAtIso: new Date().toISOString(),
    });
    const thumbnailPath = await makeThumbnail(snapshot);
    if (thumbnailPath === null) return;
    // Looks for the library's item again, because the user may have renamed or deleted the video in the meantime.
    const receipt = services.receipts.find(id);
    if (receipt) services.receipts.add({ ...receipt, thumbnailPath });
    else await rm(thumbnailPath, { force: true });
  } catch (error) {
    console.error('[receipts] failed to record export receipt:', error);
  }
}
