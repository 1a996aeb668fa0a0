/*
 * Gathers the clean-up tasks for editing data in one maintenance service. Three of its four tasks
 * come ready from other modules, while the sweep of stale export folders is written here.
 */
import path from 'node:path';
import { type MaintenanceService, services } from '../services';
import {
  getExportManifestRoot,
  getMediaTempRoot,
  getShareExportTempRoot,
  getTempAssetRoot,
} from '../shell/files/managed-folders';
import { getPreferredEditorWindow } from '../shell/windows/active-editor-window';
import { deleteStaleEntries } from '../stale-files';
import { sweepCaptureManifestStore } from './capture-manifests';
import { moveEarlierWork } from './move-earlier-work';
import { sweepProjectSaveStaging } from './projects/save-staging';

export const maintenance: MaintenanceService = {
  moveEarlierWork,
  sweepProjectSaveStaging,
  async sweepStaleExportTempRoots() {
    // Editors and exports may use temporary files that are older than a day.
    if (getPreferredEditorWindow() || services.exports.isExportUnderWay()) return;
    const roots = [getExportManifestRoot(), getTempAssetRoot(), getMediaTempRoot()];
    await Promise.all(roots.map((root) => deleteStaleEntries(root)));
    // The check above doesn't cover shares. Their folders are listed only after the first sweep
    // has ended, so that a share begun meanwhile is spared too.
    const sharesInUse = services.sharing.listShareFoldersInUse().map((folder) => path.basename(folder));
    await deleteStaleEntries(getShareExportTempRoot(), sharesInUse);
  },
  sweepCaptureManifestStore,
};
