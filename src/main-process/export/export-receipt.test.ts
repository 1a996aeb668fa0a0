/*
 * Records exports in the real list of receipts while the user changes that list. The thumbnail
 * extractor is mocked, and its replacement performs the user's action halfway through the
 * recording. The job's id ties everything together: it names the receipt and the thumbnail and is
 * used to look the receipt up again.
 */
import { existsSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import type { ExportJobSnapshot } from '#contracts/export/export-job';
import { receipts } from '../library/receipts';
import { app } from '../testing/electron-double';
import { providePartialServices } from '../testing/provide-partial-services';
import { temporaryFolder } from '../testing/temporary-folder';
import { recordExportReceipt } from './export-receipt';
import { extractShareThumbnail } from './video-thumbnail';

vi.mock('./video-thumbnail');

test('a video is listed before its thumbnail is made, and may be renamed or deleted meanwhile', async () => {
  const folder = temporaryFolder();
  app.setPath('userData', folder);
  providePartialServices({ receipts, editorRecovery: { getLeasedPaths: () => new Set<string>() } });
  const at = (name: string) => path.join(folder, name);
  const thumbnailOf = (jobId: string) => path.join(folder, 'receipt-thumbnails', `${jobId}.jpg`);
  const listed = () =>
    receipts.listAll().map(({ filePath, thumbnailPath }) => [path.basename(filePath), thumbnailPath]);

  async function exportAndDuringThumbnail(name: string, act: () => void): Promise<void> {
    vi.mocked(extractShareThumbnail).mockImplementationOnce(async (_video, thumbnailPath) => {
      expect(listed()).toContainEqual([`${name}.mp4`, null]);
      // Acts before the thumbnail is written, so that a deleted video leaves a picture behind
      // which the recording has to clear away.
      act();
      writeFileSync(thumbnailPath, name);
      return { succeeded: true };
    });
    writeFileSync(at(`${name}.mp4`), name);
    await recordExportReceipt({ jobId: name, outputPath: at(`${name}.mp4`) } as ExportJobSnapshot);
  }

  await exportAndDuringThumbnail('Demo', () => {
    renameSync(at('Demo.mp4'), at('Tour.mp4'));
    // Renaming keeps the id, so the later lookup still finds the receipt, and the new title and
    // path survive when the thumbnail is added.
    receipts.rename('Demo', { title: 'Tour', filePath: at('Tour.mp4'), thumbnailPath: null });
  });
  await exportAndDuringThumbnail('Secret', () => receipts.remove('Secret'));
  // The thumbnail keeps the name of the job, "Demo.jpg", although the video is now "Tour.mp4".
  expect(listed()).toEqual([['Tour.mp4', thumbnailOf('Demo')]]);
  expect([thumbnailOf('Demo'), thumbnailOf('Secret')].map(existsSync)).toEqual([true, false]);
});
