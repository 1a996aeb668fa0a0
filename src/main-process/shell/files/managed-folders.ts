import { mkdir } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { app } from 'electron';
import { registerManagedRoot, registerManagedWritableRoot } from './managed-paths';

const inUserData = (...names: string[]) => path.join(app.getPath('userData'), ...names);
/**
 * Returns a folder for data that isn't saved or uploaded yet. The system's temporary folder isn't used, because macOS
 * deletes files there at every start, and daily if they weren't read for three days.
 */
const inUnsavedWork = (name: string) => inUserData('unsaved-work', name);

export const getRecordingsTempDir = () => inUnsavedWork('lumarek-recordings');
export const getTempAssetRoot = () => inUnsavedWork('lumarek-export-assets');
/** Folder for files created by the native media helper. */
export const getMediaTempRoot = () => inUnsavedWork('lumarek-media-assets');
export const getShareExportTempRoot = () => inUnsavedWork('lumarek-share-exports');
/** Folder for export manifests, which are only needed while the export runs. */
export const getExportManifestRoot = () => path.join(os.tmpdir(), 'lumarek-export-manifests');

export const getPlaybackProxyDir = () => inUserData('derived-media', 'v1', 'proxies');
export const getWaveformDir = () => inUserData('derived-media', 'v1', 'waveforms');
export const getEditorRecoveryRoot = () => inUserData('editor-recovery', 'v1');
export const getReceiptThumbnailDir = () => inUserData('receipt-thumbnails');
export const getProjectThumbnailDir = () => inUserData('project-thumbnails');
export const getCaptureManifestStore = () => inUserData('capture-manifests');

/** Default folder for screenshots. */
export const getDefaultCaptureRoot = () => app.getPath('desktop');

/**
 * Gives pages access to the application's working folders. Must be finished before any file is served or written.
 * Throws if a folder can't be opened, such as a link to a missing disk, but opens the others first.
 */
export async function registerManagedAppRoots(): Promise<void> {
  const folders = [
    getRecordingsTempDir(),
    getExportManifestRoot(),
    getTempAssetRoot(),
    getMediaTempRoot(),
    getShareExportTempRoot(),
    getPlaybackProxyDir(),
    getWaveformDir(),
    getEditorRecoveryRoot(),
    getReceiptThumbnailDir(),
    getProjectThumbnailDir(),
  ];
  const outcomes = await Promise.allSettled(folders.map(registerManagedRoot));
  const failure = outcomes.find((outcome) => outcome.status === 'rejected');
  if (failure) throw failure.reason;
}

/** Allows writing to the whole folder, because an export first writes a hidden file beside its target. */
export async function registerOutputPath(outputPath: string): Promise<void> {
  await registerManagedWritableRoot(path.dirname(outputPath));
}

export async function ensureRecordingsTempDir(): Promise<string> {
  const folder = getRecordingsTempDir();
  await mkdir(folder, { recursive: true });
  await registerManagedRoot(folder);
  return folder;
}
