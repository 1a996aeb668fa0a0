/*
 * Checks which paths pages may read or write once the working folders and the folder of a chosen
 * output file are registered. Registered roots stay in module-level sets that nothing empties, so
 * later tests still see the roots of earlier ones. The second test therefore moves the user data,
 * to get folders that aren't open yet.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { app } from '../../testing/electron-double';
import { sharedTemporaryFolder } from '../../testing/temporary-folder';
import {
  ensureRecordingsTempDir,
  getReceiptThumbnailDir,
  registerManagedAppRoots,
  registerOutputPath,
} from './managed-folders';
import { isManagedReadPath, isManagedWritePath } from './managed-paths';

const home = sharedTemporaryFolder();
const at = (...names: string[]) => path.join(home, ...names);

beforeAll(() => {
  for (const folder of ['temporary', 'foreign']) mkdirSync(at(folder));
  process.env.TMPDIR = at('temporary');
  app.setPath('userData', at('user-data'));
});

test('the working folders open at the start, before they exist, and nothing else of the user data does', async () => {
  await registerManagedAppRoots();
  expect(await isManagedWritePath(path.join(getReceiptThumbnailDir(), 'job.jpg'))).toBe(true);
  expect(await isManagedWritePath(at('user-data/preferences.json'))).toBe(false);
  expect(await isManagedReadPath(await ensureRecordingsTempDir())).toBe(true);
});

test('a working folder on a disk that is not there leaves the others open', async () => {
  app.setPath('userData', at('moved-data'));
  mkdirSync(at('moved-data'));
  // Proxies and waveforms both lie below this link. The search for their deepest existing folder
  // climbs up to it and stops, so the error names the link and not the folder that was asked for.
  symlinkSync(at('unplugged/derived-media'), at('moved-data/derived-media'));
  await expect(registerManagedAppRoots()).rejects.toThrow(at('moved-data/derived-media'));
  expect(await isManagedWritePath(path.join(getReceiptThumbnailDir(), 'job.jpg'))).toBe(true);
});

test('the folder of a chosen output file becomes writable, not readable', async () => {
  // The file must exist, or the read check would fail with ENOENT and prove nothing about access.
  writeFileSync(at('foreign/key'), '');
  await registerOutputPath(at('foreign/video.mp4'));
  expect(await isManagedWritePath(at('foreign/.video.mp4.part'))).toBe(true);
  expect(await isManagedReadPath(at('foreign/key'))).toBe(false);
});
