/** Checks a page's export request before the main process uses its file paths. */
import path from 'node:path';
import { isOneOf } from '#contracts/base/is-one-of';
import { isJsonObject } from '#contracts/base/json';
import { EXPORT_ENGINES, type ExportStartRequest, type FileOutputTarget } from '#contracts/export/export-job';
import { assertManagedWritePath, assertPathWithinRoot } from '../shell/files/managed-paths';

const FILE_TARGET: FileOutputTarget['kind'] = 'file';

export function assertAbsolute(value: unknown, label: string): string {
  if (typeof value !== 'string' || !path.isAbsolute(value)) throw new Error(`${label} must be an absolute path.`);
  return value;
}

/**
 * Checks that all temporary assets of an export are in the folder for temporary assets, since they are deleted with the
 * job.
 */
export async function rebuildAssetManifest(assetManifest: unknown, tempAssetRoot: string): Promise<unknown> {
  if (!isJsonObject(assetManifest) || !Array.isArray(assetManifest.entries)) return assetManifest;
  const label = 'assetManifest durableSource';
  const confine = async (entry: unknown) => {
    if (!isJsonObject(entry) || entry.isTemporary !== true || typeof entry.durableSource !== 'string') return entry;
    const assetPath = assertAbsolute(entry.durableSource, label);
    return { ...entry, durableSource: await assertPathWithinRoot(assetPath, tempAssetRoot, label) };
  };
  return { ...assetManifest, entries: await Promise.all(assetManifest.entries.map(confine)) };
}

export async function assertExportStartRequest(
  request: unknown,
  roots: { manifestRoot: string; tempAssetRoot: string },
): Promise<ExportStartRequest> {
  if (!isJsonObject(request)) throw new Error('Export request must be an object.');
  const { engine, scene, outputTarget, manifestPath } = request;
  if (!isOneOf(EXPORT_ENGINES, engine)) throw new Error('Export request engine is invalid.');
  if (!isJsonObject(scene) || typeof scene.architectureVersion !== 'string') {
    throw new Error('Export request scene is invalid.');
  }
  if (!isJsonObject(outputTarget) || outputTarget.kind !== FILE_TARGET) {
    throw new Error('Export request outputTarget is invalid.');
  }
  const finalPath = await assertManagedWritePath(assertAbsolute(outputTarget.finalPath, 'finalPath'), 'finalPath');
  const tempPath = await assertManagedWritePath(assertAbsolute(outputTarget.tempPath, 'tempPath'), 'tempPath');
  const trusted = {
    ...request,
    // Must be in the folder for export manifests, because the job deletes this file when it ends.
    manifestPath:
      manifestPath == null
        ? null
        : await assertPathWithinRoot(assertAbsolute(manifestPath, 'manifestPath'), roots.manifestRoot, 'manifestPath'),
    outputTarget: { ...outputTarget, finalPath, tempPath },
    assetManifest: await rebuildAssetManifest(request.assetManifest, roots.tempAssetRoot),
  };
  // Leaves the remaining fields of the request unchecked, because the export simply fails if they are wrong.
  return trusted as unknown as ExportStartRequest;
}
