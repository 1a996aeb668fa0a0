/*
 * Checks which export leftovers a sweep deletes, by giving files and folders an age and sweeping
 * three times. The first two sweeps must leave the old folder alone, and only the third may delete
 * it. One temporary folder serves as both the system's temporary folder and the user data.
 */
import { existsSync, mkdirSync, readFileSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { appWindows } from '../app-state';
import { app, BrowserWindow } from '../testing/electron-double';
import { providePartialServices } from '../testing/provide-partial-services';
import { temporaryFolder } from '../testing/temporary-folder';
import { maintenance } from './sweeps';

const hoursAgo = (hours: number) => new Date(Date.now() - hours * 60 * 60 * 1000);

test('what an export has left behind goes after a day, unless a share can still go on with it, or an editor or export may use it', async () => {
  const folder = temporaryFolder();
  const at = (...names: string[]) => path.join(folder, ...names);
  vi.stubEnv('TMPDIR', folder);
  app.paths.userData = folder;
  // Read through a function at each call, so that the test can switch it between sweeps.
  let isExportUnderWay = false;
  providePartialServices({
    exports: { isExportUnderWay: () => isExportUnderWay },
    editorRecovery: { getLeasedPaths: () => new Set() },
    sharing: { listShareFoldersInUse: () => [at('unsaved-work/lumarek-share-exports/waiting')] },
  });
  mkdirSync(at('unsaved-work/lumarek-share-exports/waiting'), { recursive: true });
  // Just as old as the `job` folder below. Only its place in the list of shares in use protects
  // it.
  utimesSync(at('unsaved-work/lumarek-share-exports/waiting'), hoursAgo(25), hoursAgo(25));
  mkdirSync(at('unsaved-work/lumarek-share-exports/job'), { recursive: true });
  mkdirSync(at('lumarek-export-manifests'));
  writeFileSync(at('unsaved-work/lumarek-share-exports/job/export.mp4'), 'video');
  writeFileSync(at('lumarek-export-manifests/video.json'), '{}');
  writeFileSync(at('old'), 'not a temporary file');
  // The link is new but its target is 99 hours old. A sweep that followed the link to judge its
  // age would delete it.
  symlinkSync(at('old'), at('lumarek-export-manifests/new-link'));
  utimesSync(at('old'), hoursAgo(99), hoursAgo(99));
  // Set after the video is written, because a new entry in a folder renews the folder's
  // modification time.
  utimesSync(at('unsaved-work/lumarek-share-exports/job'), hoursAgo(25), hoursAgo(25));
  // An hour short of a day, so this file has to stay even in the last sweep.
  utimesSync(at('lumarek-export-manifests/video.json'), hoursAgo(23), hoursAgo(23));

  // The first sweep meets a running export and the second an open editor. Each alone must be
  // enough to keep the 25-hour-old folder.
  isExportUnderWay = true;
  await maintenance.sweepStaleExportTempRoots();
  isExportUnderWay = false;
  appWindows.captureEditor = new BrowserWindow() as never;
  await maintenance.sweepStaleExportTempRoots();
  appWindows.captureEditor = null;
  expect(existsSync(at('unsaved-work/lumarek-share-exports/job'))).toBe(true);

  await maintenance.sweepStaleExportTempRoots();
  expect(existsSync(at('unsaved-work/lumarek-share-exports/job'))).toBe(false);
  expect(existsSync(at('unsaved-work/lumarek-share-exports/waiting'))).toBe(true);
  expect(existsSync(at('lumarek-export-manifests/video.json'))).toBe(true);
  // Reading through the link proves that both the link and the file it points to are still there.
  expect(readFileSync(at('lumarek-export-manifests/new-link'), 'utf8')).toBe('not a temporary file');
});
