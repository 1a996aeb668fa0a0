/*
 * Checks whose start-up preset wins when the hook opens with empty local storage: the account's or
 * the editor's. The account's list is answered at once, but its start-up id is held back until a
 * test calls `answerStartupId`, so a test can act before or after that answer. The ids sent to the
 * account are then read from the mock's calls.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { getUserPresetStartupId, listUserPresets, replaceUserPresets, setUserPresetStartupId } from './remote-presets';
import { useSyncedPresets } from './use-synced-presets';

// `spy` keeps the real code of functions that get no answer below, such as `maxRemoteUpdatedAtMs`.
vi.mock('./remote-presets', { spy: true });
vi.mock('../account/supabase-client', () => ({ getCurrentUserId: async () => 'ada' }));

interface Preset {
  id: string;
}

type StartupAnswer = Awaited<ReturnType<typeof getUserPresetStartupId>>;
let answerStartupId: (answer: StartupAnswer) => void;

beforeEach(() => {
  localStorage.clear();
  vi.clearAllMocks();
  const rows = ['dark', 'light'].map((clientId, sortOrder) => ({
    clientId,
    name: clientId,
    payload: {},
    sortOrder,
    updatedAt: '2026-01-01T00:00:00Z',
  }));
  vi.mocked(listUserPresets).mockResolvedValue({ ok: true, value: rows });
  vi.mocked(replaceUserPresets).mockResolvedValue({ ok: true, value: undefined });
  vi.mocked(setUserPresetStartupId).mockResolvedValue({ ok: true, value: null });
  vi.mocked(getUserPresetStartupId).mockReturnValue(new Promise((resolve) => (answerStartupId = resolve)));
});

async function openOnNewMachine() {
  const hook = await renderHook(() =>
    useSyncedPresets<Preset>({
      kind: 'recording',
      legacy: { storageKey: 'presets', startupStorageKey: 'startup', decodeRecords: JSON.parse },
      decodeRecords: (records) => records as Preset[],
      toRemote: ({ id }) => ({ clientId: id, name: id, payload: {} }),
      fromRemote: (rows) => rows.map(({ clientId }) => ({ id: clientId })),
    }),
  );
  // The hook asks only once `remoteLoaded` is true, so each test starts with this question still
  // open.
  await expect.poll(() => getUserPresetStartupId).toHaveBeenCalled();
  return hook;
}

const sentIds = () => vi.mocked(setUserPresetStartupId).mock.calls.map(([, id]) => id);

test("a new machine takes the account's start-up preset, and sends the default only once that preset is deleted", async () => {
  const { result, act } = await openOnNewMachine();
  answerStartupId({ ok: true, value: 'light' });
  await expect.poll(() => result.current.startupPresetId).toBe('light');
  expect(sentIds()).not.toContain('default');

  // Without "light" the start-up id falls back to "default", which the effect sends because the
  // account's answer made the editor the owner.
  await act(() => result.current.setPresets((presets) => presets.filter(({ id }) => id !== 'light')));
  expect(result.current.startupPresetId).toBe('default');
  expect(sentIds().at(-1)).toBe('default');
});

test('a choice made while the account is being asked wins over its answer', async () => {
  const { result, act } = await openOnNewMachine();
  await act(() => result.current.setStartupPresetId('dark'));
  // The choice has already ended the effect that asked, so "light" is dropped and only "dark" is
  // sent.
  await act(async () => answerStartupId({ ok: true, value: 'light' }));
  expect(result.current.startupPresetId).toBe('dark');
  expect(sentIds()).toEqual(['dark']);
});
