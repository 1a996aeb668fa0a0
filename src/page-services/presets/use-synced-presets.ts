import { useCallback, useEffect, useRef, useState } from 'react';
import type { PresetKind } from '#contracts/application/presets';
import {
  DEFAULT_STARTUP_PRESET_ID,
  type LegacyPresetSource,
  readLegacyPresetRecords,
  readLegacyStartupPresetId,
} from './legacy-presets';
import type { PresetState } from './preset-echo-guard';
import {
  getUserPresetStartupId,
  maxRemoteUpdatedAtMs,
  type RemotePreset,
  setUserPresetStartupId,
} from './remote-presets';
import { usePresetCacheRepository } from './use-preset-cache-repository';
import { useRemotePresetSync } from './use-remote-preset-sync';

export interface SyncedPresetsOptions<Preset> {
  kind: PresetKind;
  /** Where older versions stored the presets. A `startupStorageKey` means that this kind has a start-up preset. */
  legacy: LegacyPresetSource<Preset>;
  /** Returns the stored presets that the editor can read. */
  decodeRecords: (records: unknown[]) => Preset[];
  toRemote: (preset: Preset) => RemotePreset;
  fromRemote: (presets: RemotePreset[]) => Preset[];
}

interface SyncedPresets<Preset> {
  presets: Preset[];
  setPresets: (change: (presets: Preset[]) => Preset[]) => void;
  /** "default" or the id of a preset. */
  startupPresetId: string;
  setStartupPresetId: (id: string) => void;
  /** Increases when presets or the id of the start-up preset arrive from the cache, another window or the account. */
  loadCount: number;
}

const effectiveStartupId = ({ records, startupPresetId }: PresetState<{ id: string }>) =>
  records.some(({ id }) => id === startupPresetId) ? startupPresetId : DEFAULT_STARTUP_PRESET_ID;

/** Provides one kind of presets, synchronised with the other windows and the account. */
export function useSyncedPresets<Preset extends { id: string }>(
  options: SyncedPresetsOptions<Preset>,
): SyncedPresets<Preset> {
  const { kind, legacy, decodeRecords, toRemote, fromRemote } = options;
  const [initial] = useState<PresetState<Preset>>(() => ({
    records: readLegacyPresetRecords(legacy),
    startupPresetId: readLegacyStartupPresetId(legacy),
  }));
  const [state, setState] = useState(initial);
  const [loadCount, setLoadCount] = useState(0);
  const newest = useRef(state);
  const show = useCallback((changes: Partial<PresetState<Preset>>) => {
    newest.current = { ...newest.current, ...changes };
    setState(newest.current);
  }, []);
  const showLoaded = useCallback(
    (changes: Partial<PresetState<Preset>>) => {
      show(changes);
      setLoadCount((count) => count + 1);
    },
    [show],
  );

  const { status, persistLocalState, persistRemoteState, getLocalUpdatedAtMs } = usePresetCacheRepository<Preset>({
    kind,
    legacy,
    initialRecords: initial.records,
    initialStartupPresetId: initial.startupPresetId,
    decodeRecords,
    applyHydrated: (records, startupPresetId) => showLoaded({ records, startupPresetId }),
  });
  useEffect(() => persistLocalState(state.records, state.startupPresetId), [state, persistLocalState]);

  const { push, remoteLoaded } = useRemotePresetSync({
    kind,
    enabled: status === 'ready',
    getLocalUpdatedAtMs,
    applyRemote: (presets) => {
      const records = fromRemote(presets);
      persistRemoteState(records, maxRemoteUpdatedAtMs(presets), newest.current.startupPresetId);
      showLoaded({ records });
    },
    addPresets: (presets) => showLoaded({ records: [...newest.current.records, ...fromRemote(presets)] }),
    currentPresets: () => decodeRecords(newest.current.records).map(toRemote),
  });

  // Whether the start-up preset of the account or of the editor applies: the account's until it is loaded. Sending the
  // editor's earlier would overwrite the account's with the "default" of a new machine.
  const [startupOwner, setStartupOwner] = useState<'account' | 'editor'>('account');
  const hasStartupPreset = legacy.startupStorageKey !== undefined;
  const startupPresetId = effectiveStartupId(state);
  useEffect(() => {
    if (!hasStartupPreset || !remoteLoaded) return;
    if (startupOwner === 'editor') return void setUserPresetStartupId(kind, startupPresetId);
    let isWanted = true;
    void getUserPresetStartupId(kind).then((answer) => {
      if (!isWanted || !answer.ok) return;
      if (answer.value !== null) {
        persistRemoteState(newest.current.records, getLocalUpdatedAtMs(), answer.value);
        showLoaded({ startupPresetId: answer.value });
      }
      setStartupOwner('editor');
    });
    return () => {
      isWanted = false;
    };
  }, [
    kind,
    hasStartupPreset,
    remoteLoaded,
    startupOwner,
    startupPresetId,
    persistRemoteState,
    getLocalUpdatedAtMs,
    showLoaded,
  ]);

  const setPresets = useCallback(
    (change: (presets: Preset[]) => Preset[]) => {
      const records = change(newest.current.records);
      show({ records, startupPresetId: effectiveStartupId({ ...newest.current, records }) });
      push();
    },
    [show, push],
  );
  const setStartupPresetId = useCallback(
    (id: string) => {
      show({ startupPresetId: id });
      setStartupOwner('editor');
    },
    [show],
  );

  return {
    presets: state.records,
    setPresets,
    startupPresetId,
    setStartupPresetId,
    loadCount,
  };
}
