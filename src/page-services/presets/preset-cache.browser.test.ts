/*
 * Checks how presets get from old localStorage entries into the preset cache, and how that cache
 * answers competing writes. With a fake page bridge, the old entries are handed to the main
 * process. Without one, the page stores the presets itself under a single key of its own. Both
 * localStorage and the global bridge are shared state, so they are reset before each test. The
 * last test calls the decoder for old area presets directly.
 */
import { beforeEach, expect, test } from 'vitest';
import type { PresetCacheSnapshot } from '#contracts/application/presets';
import { installFakePageBridge } from '../testing/fake-page-bridge';
import { AREA_PRESET_LEGACY_SOURCE } from './area-presets';
import type { LegacyPresetSource } from './legacy-presets';
import { loadPresetCache, replacePresetCache } from './preset-cache';

const legacy: LegacyPresetSource = {
  storageKey: 'old',
  startupStorageKey: 'old-startup',
  decodeRecords: (text) => JSON.parse(text),
};
const snapshot: PresetCacheSnapshot = {
  kind: 'capture',
  revision: 4,
  records: ['stored'],
  localUpdatedAtMs: 9,
  startupPresetId: 's1',
};

beforeEach(() => {
  localStorage.clear();
  // The test outside the application relies on there being no bridge. One left over from an
  // earlier test would send it down the other path.
  globalThis.pageBridge = undefined;
});

test('presets that an older version kept in the page are handed over, and removed there', async () => {
  // The id joins the page's path with both storage keys.
  const importId = `${location.pathname}:old:old-startup`;
  // `left` names the keys that remain afterwards. A time that isn't a number becomes null, and a
  // list that can't be parsed becomes empty, yet its key is removed. A time without a list is
  // handed over, but its own key stays.
  const cases: [stored: Record<string, string>, entry: object, left: string[]][] = [
    [
      { old: '["a"]', 'old-updated-at': '1234', 'old-startup': 's2' },
      { records: ['a'], localUpdatedAtMs: 1234, startupPresetId: 's2' },
      [],
    ],
    [{ old: '["a"]', 'old-updated-at': 'noon' }, { records: ['a'], localUpdatedAtMs: null }, []],
    [
      { 'old-updated-at': '1234', 'old-startup': 's2' },
      { records: [], localUpdatedAtMs: 1234, startupPresetId: 's2' },
      ['old-updated-at'],
    ],
    [{ old: 'not JSON' }, { records: [], localUpdatedAtMs: null }, []],
  ];
  for (const [stored, entry, left] of cases) {
    // `beforeEach` doesn't run between cases. The third case leaves 'old-updated-at' behind, which
    // would give the fourth one a time instead of null.
    localStorage.clear();
    for (const [key, text] of Object.entries(stored)) localStorage.setItem(key, text);
    const main = installFakePageBridge({ importLegacyPresetCache: () => ({ imported: true, snapshot }) });
    expect(await loadPresetCache('capture', legacy)).toEqual(snapshot);
    expect(main.callsOf('importLegacyPresetCache')).toEqual([[{ importId, kind: 'capture', ...entry }]]);
    expect(Object.keys(localStorage)).toEqual(left);
  }
});

test('presets stay in the page as long as nobody takes them over', async () => {
  localStorage.setItem('old', '["a"]');
  installFakePageBridge({
    importLegacyPresetCache: () => {
      throw new Error('Authentication required.');
    },
  });
  // The old entries are removed after the import has succeeded, so a rejected import must leave
  // them for the next attempt.
  await expect(loadPresetCache('capture', legacy)).rejects.toThrow('Authentication required.');
  expect(localStorage.getItem('old')).toBe('["a"]');
});

test('outside the application the page keeps the presets, and notices a faster page', async () => {
  localStorage.setItem('old', '["a"]');
  const loaded = await loadPresetCache('capture', legacy);
  expect(loaded).toMatchObject({ revision: 1, records: ['a'], startupPresetId: 'default' });

  const first = await replacePresetCache(loaded, ['a', 'b'], 5);
  expect(first).toMatchObject({ ok: true, snapshot: { revision: 2, records: ['a', 'b'], localUpdatedAtMs: 5 } });
  // `loaded` still has revision 1 while the store is at 2. The refusal carries the stored
  // snapshot, so that the caller can try again from there.
  expect(await replacePresetCache(loaded, ['late'], 6)).toEqual({ ...first, ok: false, reason: 'conflict' });
  expect(await loadPresetCache('capture', legacy)).toEqual(first.snapshot);
  expect(Object.keys(localStorage)).toEqual(['lumarek.preset-cache.document:anonymous']);
});

test('saved areas of an older version get an id, and broken ones are left out', () => {
  const area = { name: 'Half', x: 0, y: 0, width: 10, height: 5 };
  // Of these five entries two survive: the one without an id and the one with id 'kept'. A
  // coordinate given as text makes an entry broken.
  const text = JSON.stringify([area, { ...area, id: 'kept' }, { ...area, x: '0' }, 'area', null]);
  const [first, ...others] = AREA_PRESET_LEGACY_SOURCE.decodeRecords(text);
  expect(first).toEqual({ ...area, id: expect.stringMatching(/^[0-9a-f-]{36}$/) });
  expect(others).toEqual([{ ...area, id: 'kept' }]);
  expect(AREA_PRESET_LEGACY_SOURCE.decodeRecords('{}')).toEqual([]);
});
