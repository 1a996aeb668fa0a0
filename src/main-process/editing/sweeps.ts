import path from 'node:path';
import { type MaintenanceService, services } from '../services';
import {
  getExportManifestRoot,
  getMediaTempRoot,
  getShareExportTempRoot,
  getTempAssetRoot,
} from '../shell/files/managed-folders';
import { deleteStaleEntries } from '../stale-files';
import { sweepCaptureManifestStore } from './capture-manifests';
import { moveEarlierWork } from './move-earlier-work';
import { sweepProjectSaveStaging } from './projects/save-staging';

export const maintenance: MaintenanceService = {
  moveEarlierWork,
  sweepProjectSaveStaging,
  async sweepStaleExportTempRoots() {
    const roots = [getExportManifestRoot(), getTempAssetRoot(), getMediaTempRoot()];
    await Promise.all(roots.map((root) => deleteStaleEntries(root)));
    const sharesInUse = services.sharing.listShareFoldersInUse().map((folder) => path.basename(folder));
    await deleteStaleEntries(getShareExportTempRoot(), sharesInUse);
  },
  sweepCaptureManifestStore,
};
