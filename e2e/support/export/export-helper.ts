/** Runs the export helper alone, with the same manifest that the editor would write. */
import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { createInterface } from 'node:readline';
import { promisify } from 'node:util';
import type { ExportAssetEntry } from '../../../src/contracts/export/export-job';
import type { ExportScene } from '../../../src/contracts/export/export-scene';
import { buildHiddenTempOutputPath } from '../../../src/contracts/export/hidden-temp-output-path';
import { adaptSceneToHelper } from '../../../src/pages/recording-editor/output/manifest/adapt-scene';
import { buildNativeExportManifest } from '../../../src/pages/recording-editor/output/manifest/native-export-manifest';
import { projectFolder } from '../../../stand-ins/project-folder';
import { startProgram } from '../../../stand-ins/start-program';

/**
 * This path leads to the helper binary in the project's build output, so the application must have
 * been built before anything here can start it.
 */
export const EXPORT_HELPER = path.join(
  projectFolder(),
  'dist/application/main-process/native/.generated/lumarek-export-helper',
);

/**
 * The `buffer` encoding keeps raw picture bytes intact, which decoding to a string would damage.
 * Node's default limit of 1 MiB would end the tool early: one 1920 x 1080 frame in rgb24 already
 * takes 6,220,800 bytes. A non-zero exit code rejects the promise.
 */
export const runMediaTool = async (tool: 'ffmpeg' | 'ffprobe', ...args: string[]): Promise<Buffer> =>
  (await promisify(execFile)(tool, ['-v', 'error', ...args], { encoding: 'buffer', maxBuffer: 2 ** 31 - 1 })).stdout;

interface HelperEvent {
  type: string;
  [field: string]: unknown;
}

/** Creates the manifest of a scene whose media are files. */
export function describeForHelper(scene: ExportScene) {
  const wallpaper = scene.settings.background.wallpaperUploadUrl;
  const asset = { id: 'wallpaper', kind: 'wallpaper-upload', originalSource: '', filename: '', isTemporary: false };
  // Without an uploaded wallpaper, the asset list is empty; otherwise its single entry names the
  // wallpaper's file as the durable source.
  const entries: ExportAssetEntry[] = wallpaper ? [{ ...asset, durableSource: wallpaper }] : [];
  return buildNativeExportManifest({
    scene: adaptSceneToHelper(scene),
    assetManifest: { schemaVersion: 1, entries },
  });
}

/** Starts the helper. Its temporary files are created in a new folder inside `workFolder`. */
export function startExportHelper(scene: ExportScene, finalPath: string, workFolder: string) {
  // Each run gets a folder with a unique suffix, so runs that share `workFolder` don't overwrite
  // each other's manifest.
  const temporaryFolder = mkdtempSync(path.join(workFolder, 'run-'));
  const manifestPath = path.join(temporaryFolder, 'manifest.json');
  writeFileSync(manifestPath, JSON.stringify(describeForHelper(scene)));
  const paths = ['--temp-output-path', buildHiddenTempOutputPath(finalPath), '--final-output-path', finalPath];
  const helper = startProgram(EXPORT_HELPER, ['run', '--job-id', 'job', '--manifest-path', manifestPath, ...paths], {
    stdio: ['ignore', 'pipe', 'inherit'],
    env: { ...process.env, TMPDIR: temporaryFolder },
  });
  const events: HelperEvent[] = [];
  // Each line on standard output must be a complete JSON object. The array keeps growing while the
  // helper runs, so a caller can look at it before the end.
  createInterface(helper.stdout!).on('line', (line) => events.push(JSON.parse(line)));
  // Waits for `close` instead of `exit`, because output can still arrive after the process has
  // exited. The result is undefined if the helper printed nothing.
  return { helper, events, temporaryFolder, lastEvent: once(helper, 'close').then(() => events.at(-1)) };
}

export async function exportWithHelper(
  scene: ExportScene,
  finalPath: string,
  workFolder: string,
): Promise<HelperEvent[]> {
  const { events, lastEvent } = startExportHelper(scene, finalPath, workFolder);
  // The last event decides about success, not the exit code. A helper that ends without any event
  // therefore counts as failed too.
  if ((await lastEvent)?.type !== 'completed')
    throw new Error(`The export has failed: ${JSON.stringify(events.at(-1))}`);
  return events;
}
