import type { MaintenanceService } from '../services';
import {
  getCaptureManifestStore,
  getExportManifestRoot,
  getMediaTempRoot,
  getShareExportTempRoot,
  getTempAssetRoot,
} from '../shell/files/managed-folders';
import { deleteStaleEntries } from '../stale-files';

export const maintenance: MaintenanceService = {
  /** No project is saved yet, so no save can have been interrupted. */
  async sweepProjectSaveStaging() {},
  async sweepStaleExportTempRoots() {
    const roots = [getExportManifestRoot(), getTempAssetRoot(), getMediaTempRoot(), getShareExportTempRoot()];
    await Promise.all(roots.map(deleteStaleEntries));
  },
  sweepCaptureManifestStore: () => deleteStaleEntries(getCaptureManifestStore()),
};
