/*
 * Checks on real files that a wallpaper survives with its screenshot's edits. The tests save edits
 * whose wallpaper is a temporary file, empty the temporary folder so that only the stored copy can
 * supply the picture, and then read it back through the stored edits. The setup before each test
 * makes a new folder and resets the list that decides what the clean-up keeps.
 */
import {
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { beforeEach, expect, test, vi } from 'vitest';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { getLocalFileUrl } from '../../local-file-url';
import { getCaptureManifestStore, getTempAssetRoot } from '../../shell/files/managed-folders';
import { registerManagedRoot } from '../../shell/files/managed-paths';
import { app } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { loadCaptureManifest, sweepCaptureManifestStore, writeStoredEdits } from '../capture-manifests';
import { writeCaptureBundle } from './capture-bundle';
import { openStoredWallpaper } from './stored-wallpaper';

const png = Buffer.from('pixels');
let folder: string;
let bundle: string;
let listed: { filePath: string }[];
const at = (...names: string[]) => path.join(folder, ...names);

const showing = (wallpaperUploadUrl: string) =>
  ({ settings: { background: { wallpaperUploadUrl } } }) as CaptureManifest;

/** Creates the edits of a new screenshot with the given desktop wallpaper. */
function showWallpaper(name: string, content: string): CaptureManifest {
  // The stored name is remembered by temporary path, so different content needs a different `name`
  // here. Reusing one could give the new picture the hash of the earlier one.
  const picturePath = path.join(getTempAssetRoot(), `${name}-desktop-wallpaper.png`);
  writeFileSync(picturePath, content);
  return showing(getLocalFileUrl(picturePath));
}

async function readShownWallpaper(pngPath: string): Promise<string> {
  const { manifest, manifestPath } = await loadCaptureManifest(pngPath);
  const opened = await openStoredWallpaper(manifest!, path.dirname(manifestPath));
  const url = opened.settings.background.wallpaperUploadUrl!;
  // `fileURLToPath` accepts only the "file:" scheme, so the app's own scheme is swapped first.
  return readFileSync(fileURLToPath(url.replace('lumarek-file:', 'file:')), 'utf8');
}

const emptyTemporaryFolder = () => {
  rmSync(getTempAssetRoot(), { recursive: true });
  mkdirSync(getTempAssetRoot());
};

beforeEach(async () => {
  folder = temporaryFolder();
  app.paths.userData = at('data');
  bundle = at('Walk.lumarek');
  // `listAll` reads this variable at each call, so a test changes what the clean-up keeps by
  // pushing and popping entries.
  listed = [];
  providePartialServices({
    editorRecovery: { getLeasedPaths: () => new Set() },
    receipts: { listAll: () => listed as never, hasLostItems: () => false },
  });
  mkdirSync(getTempAssetRoot(), { recursive: true });
  await registerManagedRoot(folder);
});

test('a project shows its wallpaper on another machine, and holds no other', async () => {
  await writeCaptureBundle(bundle, png, showWallpaper('1', 'beach'));
  await writeCaptureBundle(bundle, png, showWallpaper('2', 'hills'));
  // The manifest, the picture and one wallpaper: the second save has deleted "beach".
  expect(readdirSync(bundle)).toHaveLength(3);
  emptyTemporaryFolder();
  renameSync(bundle, at('Copy.lumarek'));
  expect(await readShownWallpaper(at('Copy.lumarek/screenshot.png'))).toBe('hills');

  // Opens the renamed project and simulates its autosave.
  const { manifest, manifestPath } = await loadCaptureManifest(at('Copy.lumarek/screenshot.png'));
  const opened = await openStoredWallpaper(manifest!, path.dirname(manifestPath));
  // The edits now refer to a missing temporary file. The save still works because opening has
  // remembered the stored name for that path, so nothing is hashed or copied again.
  emptyTemporaryFolder();
  await writeStoredEdits(manifestPath, opened);
  expect(await readShownWallpaper(at('Copy.lumarek/screenshot.png'))).toBe('hills');
});

test('the stored edits of listed screenshots share one copy of their wallpaper, which goes after the last of them', async () => {
  for (const name of ['a.png', 'b.png']) {
    const { manifestPath } = await loadCaptureManifest(at(name));
    await writeStoredEdits(manifestPath, showWallpaper(name, 'beach'));
    listed.push({ filePath: at(name) });
  }
  emptyTemporaryFolder();
  const store = getCaptureManifestStore();
  const longAgo = new Date(2020, 1);
  // Storing a wallpaper renews its date. With old dates, only the list of kept names protects a
  // file from the clean-up.
  for (const name of readdirSync(store)) utimesSync(path.join(store, name), longAgo, longAgo);

  listed.pop();
  await sweepCaptureManifestStore();
  // The edits of "a.png" and the shared wallpaper remain; those of "b.png" are gone.
  expect(readdirSync(store)).toHaveLength(2);
  expect(await readShownWallpaper(at('a.png'))).toBe('beach');
  listed.pop();
  await sweepCaptureManifestStore();
  expect(readdirSync(store)).toEqual([]);
});

test('a project from someone else shows no file from outside it, and takes none in', async () => {
  // The name has the valid form, 32 hex digits and the suffix, so the link gets as far as the path
  // check.
  const name = `${'0'.repeat(32)}-desktop-wallpaper.png`;
  writeFileSync(at('secret'), 'secret');
  mkdirSync(bundle);
  symlinkSync(at('secret'), path.join(bundle, name));
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(await openStoredWallpaper(showing(name), bundle)).toEqual(showing(name));

  // This file is outside the temporary folder, so its address isn't accepted as a wallpaper to
  // copy.
  const foreign = showing(getLocalFileUrl(at('secret')));
  await writeCaptureBundle(at('New.lumarek'), png, foreign);
  expect(readdirSync(at('New.lumarek')).sort()).toEqual(['manifest.json', 'screenshot.png']);
});
