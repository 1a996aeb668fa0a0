/*
 * Connects a small editor to the preset cache through `usePresetCacheRepository`, with a simulated
 * main process that holds one snapshot and counts its revisions. An edit sets the editor's state,
 * an effect reports the new list, and the repository sends it with the revision that it last saw.
 * Changes from other windows arrive as pushed updates and end in the same state. Except where
 * loading itself is tested, the tests wait for the end of loading before they edit, because a list
 * reported earlier is treated differently.
 */
import { useEffect, useState } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import type { PresetCacheSnapshot } from '#contracts/application/presets';
import { installFakePageBridge } from '../testing/fake-page-bridge';
import type { LegacyPresetSource } from './legacy-presets';
import { usePresetCacheRepository } from './use-preset-cache-repository';

const legacy: LegacyPresetSource<string> = { storageKey: 'old-presets', decodeRecords: (text) => JSON.parse(text) };

/** Simulates the main process's preset cache, and other windows that change it. */
function installPresetCache(stored: string[]) {
  let cache: PresetCacheSnapshot = {
    kind: 'subtitle',
    revision: 1,
    records: stored,
    localUpdatedAtMs: 1,
    startupPresetId: 'default',
  };
  /** Lists of presets that another window stores just before this window's next changes arrive. */
  const rivals: string[][] = [];
  // Each change raises the revision by one, whichever window makes it. The snapshot is replaced
  // and not altered, so one that was handed out earlier keeps its old revision.
  const store = (changes: Partial<PresetCacheSnapshot>) => {
    cache = { ...cache, ...changes, revision: cache.revision + 1 };
    return cache;
  };
  const main = installFakePageBridge({
    getPresetCache: () => cache,
    replacePresetCache: (_kind, baseRevision, records, localUpdatedAtMs) => {
      // The rival's list is stored before the revisions are compared, so a call that meets a rival
      // ends in a conflict. Each call uses up one rival.
      const rival = rivals.shift();
      if (rival) storeElsewhere(rival);
      if (baseRevision !== cache.revision) return { ok: false, reason: 'conflict', snapshot: cache };
      return { ok: true, snapshot: store({ records, localUpdatedAtMs }) };
    },
  });
  const storeElsewhere = (records: string[]) =>
    main.push('preset-cache:updated', store({ records, localUpdatedAtMs: 2 }));
  return { main, rivals, storeElsewhere, getCache: () => cache };
}

/** Holds a list of presets that is connected to the preset cache, as in the editors. */
function useEditor(initial: string[] = []) {
  const [presets, setPresets] = useState(initial);
  const { status, persistLocalState, persistRemoteState, getLocalUpdatedAtMs } = usePresetCacheRepository<string>({
    kind: 'subtitle',
    legacy,
    initialRecords: initial,
    decodeRecords: (records) => records.filter((record) => typeof record === 'string'),
    applyHydrated: setPresets,
  });
  // Reports every list that is shown, including those that came from the cache. The repository has
  // to tell them apart from edits.
  useEffect(() => persistLocalState(presets), [presets, persistLocalState]);
  return { presets, setPresets, status, persistRemoteState, getLocalUpdatedAtMs };
}

async function openEditor(stored: string[]) {
  const cache = installPresetCache(stored);
  const { result, act } = await renderHook(() => useEditor());
  const edit = (presets: string[]) => act(() => result.current.setPresets(presets));
  return { ...cache, result, act, edit };
}

beforeEach(() => localStorage.clear());

test('an editor shows what is stored, and writes nothing back before it has changed something', async () => {
  const { main, storeElsewhere, result, edit, getCache } = await openEditor(['a']);
  await expect.poll(() => result.current.status).toBe('ready');
  expect(result.current.presets).toEqual(['a']);

  storeElsewhere(['a', 'b']);
  await expect.poll(() => result.current.presets).toEqual(['a', 'b']);
  // Both lists have passed through `persistLocalState` by now, but they were marked as applied and
  // so caused no write.
  expect(main.callsOf('replacePresetCache')).toEqual([]);

  await edit([]);
  await expect.poll(() => getCache().records).toEqual([]);
  // Other windows store with the time 2, so a greater value shows that the time of this edit was
  // saved.
  expect(result.current.getLocalUpdatedAtMs()).toBeGreaterThan(2);
});

test.each([
  { what: 'what is changed', later: ['mine', 'later'] },
  { what: 'what is taken back', later: [] },
])('$what until the presets are ready wins over them', async ({ later }) => {
  const { main, getCache } = installPresetCache(['a']);
  const { replacePresetCache } = main.answers;
  let answer = () => {};
  const isAnswered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // Holds back the loaded presets until `answer` is called, so that the first edit falls into the
  // loading phase.
  main.answers.getPresetCache = () => isAnswered.then(getCache);
  main.answers.replacePresetCache = async (...change) => {
    // Makes the second edit while the first one is on its way to the cache, which is still at
    // revision 1, and the status is still 'loading'. An empty list equals the initial one. It
    // counts as a change here because taking the pending ['mine'] has made that the settled state.
    if (getCache().revision === 1) await act(() => result.current.setPresets(later));
    return replacePresetCache!(...change);
  };
  const { result, act } = await renderHook(() => useEditor());
  await act(() => result.current.setPresets(['mine']));
  answer();
  await expect.poll(() => result.current.status).toBe('ready');
  expect(result.current.presets).toEqual(later);
  expect(getCache().records).toEqual(later);
});

test('a change survives other windows that write at the same time', async () => {
  const { rivals, result, edit, getCache } = await openEditor(['a']);
  await expect.poll(() => result.current.status).toBe('ready');
  // The first three attempts conflict and raise the revision from 1 to 4. The fourth, of five at
  // most, succeeds and creates revision 5.
  rivals.push(['x'], ['y'], ['z']);
  await edit(['a', 'b']);
  await expect.poll(() => getCache().records).toEqual(['a', 'b']);
  // The rivals' updates were held back during the save. The last of them has revision 4, which is
  // older than the saved 5, so it doesn't replace the edit.
  expect(result.current.presets).toEqual(['a', 'b']);
});

test('a change that every attempt has lost waits for the next quiet moment', async () => {
  const { rivals, storeElsewhere, result, edit, getCache } = await openEditor(['a']);
  await expect.poll(() => result.current.status).toBe('ready');
  // As many rivals as there are attempts, so the change loses each time and is kept for later.
  rivals.push(...Array.from({ length: 5 }, (_, index) => [`rival ${index}`]));
  await edit(['mine']);
  await expect.poll(() => rivals.length).toBe(0);
  expect(getCache().records).toEqual(['rival 4']);
  // This update is newer than what the last conflict returned, which makes the repository repeat
  // the kept change instead of showing 'rival 5'. No rival is left, so it succeeds.
  storeElsewhere(['rival 5']);
  await expect.poll(() => getCache().records).toEqual(['mine']);
  expect(result.current.presets).toEqual(['mine']);
});

test('quick changes are stored in their order', async () => {
  const { main, result, edit, getCache } = await openEditor([]);
  await expect.poll(() => result.current.status).toBe('ready');
  for (const presets of [['a'], ['a', 'b'], ['a', 'b', 'c']]) await edit(presets);
  await expect.poll(() => getCache().records).toEqual(['a', 'b', 'c']);
  // Each change is based on the revision that the previous one created. Sent side by side, they
  // would all name revision 1, and the later ones would conflict.
  expect(main.callsOf('replacePresetCache').map(([, revision]) => revision)).toEqual([1, 2, 3]);
});

test('a list from the backend is stored with its own time, once', async () => {
  const { main, result, act, getCache } = await openEditor(['a']);
  await expect.poll(() => result.current.status).toBe('ready');
  // `persistRemoteState` runs before the effect reports the new list, and marks that list as
  // applied. In a later step, the effect would already have saved it as an edit with the current
  // time.
  await act(() => {
    result.current.setPresets(['remote']);
    result.current.persistRemoteState(['remote'], 777);
  });
  await expect.poll(() => getCache().records).toEqual(['remote']);
  expect(getCache().localUpdatedAtMs).toBe(777);
  expect(main.callsOf('replacePresetCache')).toHaveLength(1);
});

test('without presets from the main process an editor works on its own list and stores nothing', async () => {
  const main = installFakePageBridge({
    getPresetCache: () => {
      throw new Error('Authentication required.');
    },
  });
  const { result, act } = await renderHook(() => useEditor(['a']));
  await expect.poll(() => result.current.status).toBe('error');
  // After a failed load the guard skips whatever the editor reports, so the edit stays in the
  // editor.
  await act(() => result.current.setPresets(['a', 'b']));
  expect(result.current.presets).toEqual(['a', 'b']);
  expect(main.callsOf('replacePresetCache')).toEqual([]);
});
