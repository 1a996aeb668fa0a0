import { mkdir } from 'node:fs/promises';
import type { SharingService } from '../services';
import { getShareExportTempRoot } from '../shell/files/managed-folders';

/** Nothing is shared yet: there are no thumbnails to keep and no shares to go on with. */
export const sharing: SharingService = {
  async openShareThumbnailCache() {},
  async clearShareThumbnailCache() {},
  async ensureShareExportTempRoot() {
    await mkdir(getShareExportTempRoot(), { recursive: true });
  },
  resumePendingJobsOnLaunch() {},
};
