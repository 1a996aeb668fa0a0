/**
 * Where the edits of a screenshot are kept: beside the picture in a saved project, and for a loose picture in a folder
 * of the application, so that nothing appears among the user's files.
 */
import { createHash } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { getCaptureManifestStore } from '../shell/files/managed-folders';
import { isFile } from './project-paths';

const getBundleManifestPath = (pngPath: string) => path.join(path.dirname(pngPath), 'manifest.json');

function getSidecarPath(pngPath: string): string {
  const key = createHash('sha256').update(path.resolve(pngPath)).digest('hex').slice(0, 32);
  return path.join(getCaptureManifestStore(), `${key}.json`);
}

/** The edits of an earlier time; null when there are none, or none that can be read. */
export async function loadCaptureManifest(pngPath: string): Promise<CaptureManifest | null> {
  for (const manifestPath of [getBundleManifestPath(pngPath), getSidecarPath(pngPath)]) {
    try {
      return JSON.parse(await readFile(manifestPath, 'utf8'));
    } catch {
      // The other place may have them.
    }
  }
  return null;
}

/** Where the editor that opens a screenshot now will keep its edits. */
export async function resolveCaptureManifestPath(pngPath: string): Promise<string> {
  const bundleManifestPath = getBundleManifestPath(pngPath);
  return (await isFile(bundleManifestPath)) ? bundleManifestPath : getSidecarPath(pngPath);
}

/** Forgets the edits of a loose screenshot. Those of a project are never deleted. */
export async function discardCaptureManifestSidecar(manifestPath: string): Promise<void> {
  if (path.dirname(manifestPath) === getCaptureManifestStore()) await rm(manifestPath, { force: true }).catch(() => {});
}
