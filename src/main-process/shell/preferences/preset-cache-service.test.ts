/*
 * Tests the preset cache through its request channels, with real files in a temporary folder and a
 * user id that tests can change. One page sends most requests, while further pages are opened to
 * see what is pushed to them. A change names the revision it is based on, and the answer shows the
 * revision that holds afterwards. dropActivePresetCacheStore() stands for a restart: the next
 * request has to read the file again, which separates disk from memory.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { PresetCacheSnapshot } from '#contracts/application/presets';
import { app, BrowserWindow, ipcMain } from '../../testing/electron-double';
import { providePartialServices } from '../../testing/provide-partial-services';
import { temporaryFolder } from '../../testing/temporary-folder';
import { markTrustedWindow } from '../ipc/trusted-senders';
import { dropActivePresetCacheStore, registerPresetCacheService } from './preset-cache-service';
import { deletePresetCacheForUser } from './preset-cache-store';

let userId: string;
let folder: string;

registerPresetCacheService();
providePartialServices({ account: { getVerifiedUserId: () => userId } });

beforeEach(() => {
  userId = 'ada';
  folder = temporaryFolder();
  app.setPath('userData', folder);
  dropActivePresetCacheStore();
});

const openPage = () => {
  const window = new BrowserWindow();
  markTrustedWindow(window as never);
  return window.webContents;
};
/**
 * Shared by the tests and never emptied. Its `sent` list can still be expected to be empty, since
 * changes come from this page itself or from another account.
 */
const page = openPage();
const request = (channel: string, ...args: unknown[]) => ipcMain.request(page, `preset-cache:${channel}`, args);
const get = (kind = 'area') => request('get', kind) as Promise<PresetCacheSnapshot>;

const empty = { kind: 'area', revision: 0, records: [], localUpdatedAtMs: null, startupPresetId: 'default' };
/** The SHA-256 of "ada". */
const fileName = 'fdee430d40bd57deeac186cd9790033d0f06f909a8806e7ce6e717ab7c7d5029.json';
const storedPath = () => path.join(folder, 'preset-cache', fileName);
const writeStored = (content: string) => {
  // Not recursive, so this throws when the folder exists. It has to run before the first change of
  // a test.
  mkdirSync(path.dirname(storedPath()));
  writeFileSync(storedPath(), content);
};
const a = { id: 'a' };
const b = { id: 'b' };

test('a change reaches the disk and every other window', async () => {
  const other = openPage();
  expect(await get()).toEqual(empty);
  expect(readdirSync(folder)).toEqual([]);

  const snapshot = { ...empty, revision: 1, records: [a], localUpdatedAtMs: 5, startupPresetId: 'a' };
  expect(await request('replace', 'area', 0, [a], 5, 'a')).toEqual({ ok: true, snapshot });
  expect(other.sent).toEqual([['preset-cache:updated', snapshot]]);
  expect(page.sent).toEqual([]);

  dropActivePresetCacheStore();
  expect(await get()).toEqual(snapshot);
  expect(await get('capture')).toEqual({ ...empty, kind: 'capture' });
});

test('of two changes to the same presets the second gets the first one back', async () => {
  await request('replace', 'area', 0, [a], null);
  const other = openPage();
  // Both changes name revision 0. The first raised it to 1, so the second no longer fits, and its
  // answer carries the current presets.
  const conflict = await request('replace', 'area', 0, [b], null);
  expect(conflict).toMatchObject({ ok: false, reason: 'conflict', snapshot: { revision: 1, records: [a] } });
  expect(other.sent).toEqual([]);
  expect((await get()).records).toEqual([a]);
});

test.each([
  ['get', ['colour'], 'Unknown preset kind.'],
  ['replace', ['area', -1, []], 'Preset cache base revision must be a non-negative integer.'],
  ['replace', ['area', '0', []], 'Preset cache base revision must be a non-negative integer.'],
  ['replace', ['area', 0, {}], 'Preset cache records must be an array.'],
  ['import-legacy', [[]], 'Legacy preset import must be an object.'],
  ['import-legacy', [{ kind: 'area', importId: ' ' }], 'Legacy preset import requires an import id.'],
  ['import-legacy', [{ kind: 'colour', importId: 'x' }], 'Unknown preset kind.'],
])('%s %j is refused', async (channel, args, message) => {
  await expect(request(channel, ...args)).rejects.toThrow(message);
  // The folder is still empty, so the checks run before anything is written.
  expect(readdirSync(folder)).toEqual([]);
});

test('unusable values of a change and of a file are replaced', async () => {
  // A file without a version or user id is accepted. Its revision 2.5, blank startup id, object as
  // records and text as time are each replaced by the value of an unused cache.
  writeStored('{"collections":{"area":{"revision":2.5,"startupPresetId":" ","records":{},"localUpdatedAtMs":"5"}}}');
  expect(await get()).toEqual(empty);
  await request('replace', 'area', 0, [a], 5, 'a');
  const { snapshot } = (await request('replace', 'area', 1, [a], Number.NaN, ' ')) as { snapshot: unknown };
  expect(snapshot).toMatchObject({ localUpdatedAtMs: null, startupPresetId: 'a' });
});

// Columns are name, stored time, incoming time, resulting records and resulting time. The newer
// side wins, an undated import or equal times join both lists, and undated stored presets give way
// to dated ones. Even the older import raises the revision from 1 to 2 and brings its startup id.
test.each([
  ['newer', 100, 200, [b], 200],
  ['older', 200, 100, [a], 200],
  ['equally old', 100, 100, [a, b], 100],
  ['undated', 100, null, [a, b], 100],
  ['dated, where the stored ones are not', null, 100, [b], 100],
])('imported presets that are %s', async (_, currentAtMs, incomingAtMs, records, localUpdatedAtMs) => {
  await request('replace', 'area', 0, [a], currentAtMs);
  const entry = { importId: 'old', kind: 'area', records: [b], localUpdatedAtMs: incomingAtMs, startupPresetId: 'b' };
  const snapshot = { kind: 'area', revision: 2, records, localUpdatedAtMs, startupPresetId: 'b' };
  expect(await request('import-legacy', entry)).toEqual({ imported: true, snapshot });
});

test('presets are imported once', async () => {
  const entry = { importId: 'old', kind: 'area', records: [a] };
  await request('import-legacy', entry);
  // Removes the imported preset. The second import is confirmed with revision 2 and no records, so
  // it must not bring the preset back, although the other window is still sent an update.
  await request('replace', 'area', 1, [], null);
  dropActivePresetCacheStore();

  const other = openPage();
  expect(await request('import-legacy', entry)).toMatchObject({
    imported: true,
    snapshot: { revision: 2, records: [] },
  });
  expect(other.sent).toHaveLength(1);
});

test('each account has presets of its own, until they are deleted', async () => {
  await request('replace', 'area', 0, [a], null);
  userId = 'bob';
  // The page has worked with the presets of 'ada', so its change is refused while 'bob' is the
  // verified user.
  await expect(request('replace', 'area', 0, [a], null)).rejects.toThrow('presets of another account');
  const pageOfBob = openPage();
  expect(await ipcMain.request(pageOfBob, 'preset-cache:get', ['area'])).toEqual(empty);
  await ipcMain.request(pageOfBob, 'preset-cache:replace', ['area', 0, [b], null]);
  expect(page.sent).toEqual([]);
  userId = 'ada';
  expect((await get()).records).toEqual([a]);

  deletePresetCacheForUser(folder, 'ada');
  deletePresetCacheForUser(folder, 'ada');
  dropActivePresetCacheStore();
  expect(await get()).toEqual(empty);
  expect(() => deletePresetCacheForUser(folder, ' ')).toThrow('Preset cache deletion requires a verified user id.');
});

test.each([
  ['{"version":2}', 'Preset cache version 2 is newer than supported version 1.'],
  ['{"version":1,"userId":"bob"}', 'Preset cache account mismatch.'],
])('the file %s is refused and stays', async (content, message) => {
  writeStored(content);
  await expect(get()).rejects.toThrow(message);
  // Asked twice, since a refused file must not count as an empty cache at the next request.
  await expect(get()).rejects.toThrow(message);
  expect(readFileSync(storedPath(), 'utf8')).toBe(content);
});

test.each(['{"version":1,"coll', '[1]'])('the damaged file %s is set aside', async (content) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  writeStored(content);
  expect(await get()).toEqual(empty);
  // Nothing but the renamed file is left, so the load itself writes no replacement.
  expect(readdirSync(path.dirname(storedPath()))).toEqual([expect.stringMatching(/\.json\.corrupt-\d+$/)]);
});

test('a change that cannot be written is refused and leaves the presets as they were', async () => {
  await request('replace', 'area', 0, [a], null);
  const other = openPage();
  rmSync(path.dirname(storedPath()), { recursive: true });
  // A plain file now has the name of the folder, so the folder can't be created again. The failed
  // change must leave revision 1 in memory too.
  writeFileSync(path.dirname(storedPath()), 'in the way');
  await expect(request('replace', 'area', 1, [b], null)).rejects.toThrow('EEXIST');
  expect(await get()).toMatchObject({ revision: 1, records: [a] });
  expect(other.sent).toEqual([]);
});
