import { expect, onTestFinished, test, vi } from 'vitest';
import type { PresetCacheSnapshot } from '#contracts/application/presets';
import { listUserPresets } from '#page-services/presets/remote-presets';
import { type BridgeAnswers, installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { followAreaPresets } from './area-presets';
import { createTestDock } from './testing/create-test-dock';

vi.mock('#page-services/presets/remote-presets', async (load) => ({
  ...(await load<typeof import('#page-services/presets/remote-presets')>()),
  listUserPresets: vi.fn(async () => ({ ok: false, reason: 'unauthenticated' })),
}));

const area = (x: number) => ({ id: `${x}`, name: '', x, y: 0, width: 10, height: 10 });
const areas = Array.from({ length: 9 }, (_, x) => area(x));
const snapshot = (records: unknown[], localUpdatedAtMs: number | null = null): PresetCacheSnapshot => ({
  kind: 'area',
  revision: 1,
  records,
  localUpdatedAtMs,
  startupPresetId: 'default',
});

function follow(answers: BridgeAnswers) {
  const main = installFakePageBridge(answers);
  const dock = createTestDock();
  followAreaPresets(dock);
  return { main, dock };
}

/** Simulates an area that was stored on another machine at the given time. */
const storeElsewhere = (x: number, updatedAtMs: number) => {
  const { id, name, ...payload } = area(x);
  const preset = {
    clientId: id,
    name,
    payload,
    sortOrder: 0,
    schemaVersion: 1,
    updatedAt: new Date(updatedAtMs).toISOString(),
  };
  vi.mocked(listUserPresets).mockResolvedValueOnce({ ok: true, value: [preset] });
};

test('eight stored areas have a shortcut, the newest ones of all windows', async () => {
  const { main, dock } = follow({ getPresetCache: () => snapshot([{ x: 'broken' }, ...areas]) });
  await vi.waitFor(() => expect(dock.state.areaPresets).toEqual(areas.slice(0, 8)));
  main.push('preset-cache:updated', snapshot(areas.slice(5)));
  expect(dock.state.areaPresets).toEqual(areas.slice(5));
});

test.each([
  ['replace the ones here', '["1"]', [area(7)]],
  ['leave one here that the account has never had', '[]', [area(7), area(1)]],
])('newer areas of another machine %s', async (_, commonIds, expected) => {
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => (key.includes('common') ? commonIds : null),
    setItem() {},
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  storeElsewhere(7, 2000);
  const { main, dock } = follow({
    getPresetCache: () => snapshot([area(1)], 1000),
    replacePresetCache: (_kind, _revision, records, updatedAtMs) => ({
      ok: true,
      snapshot: snapshot(records, updatedAtMs),
    }),
  });
  await vi.waitFor(() => expect(dock.state.areaPresets).toEqual(expected));
  expect(main.callsOf('replacePresetCache')).toEqual([['area', 1, expected, 2000, 'default']]);
});

test('areas that another window stores meanwhile stay', async () => {
  storeElsewhere(7, 2000);
  const { main, dock } = follow({
    getPresetCache: () => snapshot([area(1)], 1000),
    replacePresetCache: () => ({ ok: false, reason: 'conflict', snapshot: snapshot([area(2)], 3000) }),
  });
  await vi.waitFor(() => expect(dock.state.areaPresets).toEqual([area(2)]));
  expect(main.callsOf('replacePresetCache')).toHaveLength(1);
});
