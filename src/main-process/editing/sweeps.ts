import type { MaintenanceService } from '../services';
import {
  getCaptureManifestStore,
  getExportManifestRoot,
  getMediaTempRoot,
  getShareExportTempRoot,
  getTempAssetRoot,
} from '../shell/files/managed-folders';
import { deleteStaleEntries } from '../stale-files';
import { sweepProjectSaveStaging } from './projects/save-staging';

export const maintenance: MaintenanceService = {
  sweepProjectSaveStaging,
  async sweepStaleExportTempRoots() {
    const roots = [getExportManifestRoot(), getTempAssetRoot(), getMediaTempRoot(), getShareExportTempRoot()];
    await Promise.all(roots.map(deleteStaleEntries));
  },
  sweepCaptureManifestStore: () => deleteStaleEntries(getCaptureManifestStore()),
};
