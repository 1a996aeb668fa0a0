/*
 * Passes export requests to the check and compares what comes back, or the error. One valid
 * request is the base, and each refused case replaces a single top-level field of it. Three
 * folders are registered as managed roots, but only two of them are handed to the check as the
 * places for manifests and temporary assets.
 */
import path from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { registerManagedRoot } from '../shell/files/managed-paths';
import { sharedTemporaryFolder } from '../testing/temporary-folder';
import { assertExportStartRequest } from './export-request';

const folder = sharedTemporaryFolder();
const at = (...names: string[]) => path.join(folder, ...names);
const roots = { manifestRoot: at('manifests'), tempAssetRoot: at('assets') };

beforeAll(async () => {
  // The parent folder isn't registered, so a path directly in it counts as outside of the managed
  // roots.
  for (const name of ['manifests', 'assets', 'videos']) await registerManagedRoot(at(name));
});

/**
 * Lies outside of all the managed folders, yet is accepted: only temporary assets are confined,
 * since only they are deleted with the job.
 */
const music = { durableSource: '/music/song.mp3', isTemporary: false };
const voice = { durableSource: at('assets/../assets/voice.wav'), isTemporary: true };
/**
 * Has no manifest path, which the check turns into null. The last two asset entries, null and one
 * without a source, have no path to check and come back unchanged.
 */
const request = {
  engine: 'renderer',
  engineSelectionReason: 'renderer_forced',
  durationMs: 1500,
  scene: { architectureVersion: 'desktop-runner-v1', segments: [] },
  outputTarget: {
    kind: 'file',
    tempPath: at('videos/./.video.mp4.exporting'),
    finalPath: at('videos/sub/../video.mp4'),
  },
  assetManifest: { schemaVersion: 1, entries: [music, voice, null, { isTemporary: true }] },
};

test('a request comes back with the real places of its files, and else as it was', async () => {
  await expect(assertExportStartRequest(request, roots)).resolves.toEqual({
    ...request,
    manifestPath: null,
    outputTarget: { kind: 'file', tempPath: at('videos/.video.mp4.exporting'), finalPath: at('videos/video.mp4') },
    assetManifest: {
      schemaVersion: 1,
      entries: [music, { ...voice, durableSource: at('assets/voice.wav') }, null, { isTemporary: true }],
    },
  });
  const helped = { ...request, engine: 'native-helper', manifestPath: at('manifests/video.json'), assetManifest: null };
  await expect(assertExportStartRequest(helped, roots)).resolves.toMatchObject({
    manifestPath: at('manifests/video.json'),
    assetManifest: null,
  });
});

const { outputTarget } = request;
const asset = (durableSource: string) => ({ assetManifest: { entries: [{ isTemporary: true, durableSource }] } });
// The leading space makes a path relative, so it is refused before its folder matters. The videos
// folder is writable, but that isn't enough for a manifest or a temporary asset, each of which has
// its own required root.
test.each([
  [{ engine: 'gpu' }, 'Export request engine is invalid.'],
  [{ scene: { architectureVersion: 1 } }, 'Export request scene is invalid.'],
  [{ outputTarget: { ...outputTarget, kind: 'memory' } }, 'Export request outputTarget is invalid.'],
  [
    { outputTarget: { ...outputTarget, finalPath: ` ${at('videos/video.mp4')}` } },
    'finalPath must be an absolute path.',
  ],
  [{ outputTarget: { ...outputTarget, finalPath: at('video.mp4') } }, 'finalPath is outside managed writable roots.'],
  [{ outputTarget: { ...outputTarget, tempPath: at('video.tmp') } }, 'tempPath is outside managed writable roots.'],
  [{ manifestPath: '' }, 'manifestPath must be an absolute path.'],
  [{ manifestPath: at('videos/project.json') }, 'manifestPath is outside its required root.'],
  [asset('voice.wav'), 'assetManifest durableSource must be an absolute path.'],
  [asset(at('videos/video.mp4')), 'assetManifest durableSource is outside its required root.'],
])('a request with %j is refused', async (change, message) => {
  // The spread replaces whole fields, which is why the cases for the output target repeat its
  // other properties.
  await expect(assertExportStartRequest({ ...request, ...change }, roots)).rejects.toThrow(message);
});

test('a request is an object', async () => {
  // An array is an object to JavaScript too, but is refused here even though it holds a valid
  // request.
  await expect(assertExportStartRequest([request], roots)).rejects.toThrow('Export request must be an object.');
});
