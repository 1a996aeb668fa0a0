import { mkdir } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { app } from 'electron';
import { registerManagedRoot, registerManagedWritableRoot } from './managed-paths';

const inUserData = (...names: string[]) => path.join(app.getPath('userData'), ...names);
/**
 * What recordings, open editors and uploads live on until it is saved or sent. macOS empties its own temporary folder at
 * every start, and daily of what nobody has read for three days.
 */
const inUnsavedWork = (name: string) => inUserData('unsaved-work', name);

export const getRecordingsTempDir = () => inUnsavedWork('lumarek-recordings');
export const getTempAssetRoot = () => inUnsavedWork('lumarek-export-assets');
/** Outputs of the native media helper. */
export const getMediaTempRoot = () => inUnsavedWork('lumarek-media-assets');
export const getShareExportTempRoot = () => inUnsavedWork('lumarek-share-exports');
/** Nobody needs a manifest any longer than its export runs. */
export const getExportManifestRoot = () => path.join(os.tmpdir(), 'lumarek-export-manifests');

export const getPlaybackProxyDir = () => inUserData('derived-media', 'v1', 'proxies');
export const getWaveformDir = () => inUserData('derived-media', 'v1', 'waveforms');
export const getEditorRecoveryRoot = () => inUserData('editor-recovery', 'v1');
export const getReceiptThumbnailDir = () => inUserData('receipt-thumbnails');
export const getProjectThumbnailDir = () => inUserData('project-thumbnails');
export const getCaptureManifestStore = () => inUserData('capture-manifests');

/** Where screenshots go until the user chooses a folder. */
export const getDefaultCaptureRoot = () => app.getPath('desktop');

/**
 * Opens the application's own working folders to pages. Nothing may serve or write files before this is done. Fails
 * when one can't be opened, as a link to a disk that is not there, but opens the others first.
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

/** Covers the whole folder: an export first writes a hidden file beside its target. */
export async function registerOutputPath(outputPath: string): Promise<void> {
  await registerManagedWritableRoot(path.dirname(outputPath));
}

export async function ensureRecordingsTempDir(): Promise<string> {
  const folder = getRecordingsTempDir();
  await mkdir(folder, { recursive: true });
  await registerManagedRoot(folder);
  return folder;
}
