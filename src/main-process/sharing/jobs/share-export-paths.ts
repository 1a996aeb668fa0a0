import path from 'node:path';
import { getShareExportTempRoot } from '../../shell/files/managed-folders';

/** Returns the paths for a share's video until it is uploaded. Shares never write to the user's own folders. */
export function resolveShareExportPaths(jobId: string) {
  const folderName = jobId.trim().replace(/[^\w-]/g, '-');
  if (!folderName) throw new Error('Invalid share export job id.');
  const jobDir = path.join(getShareExportTempRoot(), folderName);
  return {
    jobDir,
    tempPath: path.join(jobDir, 'export.tmp.mp4'),
    finalPath: path.join(jobDir, 'export.mp4'),
    thumbnailPath: path.join(jobDir, 'thumbnail.jpg'),
  };
}

export type ShareExportPaths = ReturnType<typeof resolveShareExportPaths>;
