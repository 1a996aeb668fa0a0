import { useEffect, useRef, useState } from 'react';
import type { PageRectangle } from '#contracts/base/geometry';
import {
  AREA_PRESET_LEGACY_SOURCE,
  AREA_PRESET_LIMIT,
  type AreaPresetRecord,
  decodeAreaPresets,
  fromRemoteAreaPresets,
  toRemoteAreaPreset,
} from '#page-services/presets/area-presets';
import { readLegacyPresetRecords } from '#page-services/presets/legacy-presets';
import { maxRemoteUpdatedAtMs } from '#page-services/presets/remote-presets';
import { usePresetCacheRepository } from '#page-services/presets/use-preset-cache-repository';
import { useRemotePresetSync } from '#page-services/presets/use-remote-preset-sync';

export interface AreaPresets {
  /** In the order of their shortcuts. */
  presets: AreaPresetRecord[];
  save: (name: string, selection: PageRectangle) => void;
  remove: (id: string) => void;
}

/** The areas that the person has stored: here, in other windows and on other machines. */
export function useAreaPresets(): AreaPresets {
  const [initialRecords] = useState(() => readLegacyPresetRecords(AREA_PRESET_LEGACY_SOURCE));
  const [records, setRecords] = useState(initialRecords);
  const newest = useRef(records);
  const show = (next: AreaPresetRecord[]) => {
    newest.current = next;
    setRecords(next);
  };

  const repository = usePresetCacheRepository<AreaPresetRecord>({
    kind: 'area',
    legacy: AREA_PRESET_LEGACY_SOURCE,
    initialRecords,
    decodeRecords: decodeAreaPresets,
    applyHydrated: show,
  });
  const { status, persistLocalState, persistRemoteState, getLocalUpdatedAtMs } = repository;
  useEffect(() => persistLocalState(records), [records, persistLocalState]);

  const { push } = useRemotePresetSync({
    kind: 'area',
    enabled: status === 'ready',
    getLocalUpdatedAtMs,
    applyRemote: (presets) => {
      const next = fromRemoteAreaPresets(presets);
      persistRemoteState(next, maxRemoteUpdatedAtMs(presets));
      show(next);
    },
    currentPresets: () => newest.current.slice(0, AREA_PRESET_LIMIT).map(toRemoteAreaPreset),
  });

  const change = (next: AreaPresetRecord[]) => {
    show(next);
    push();
  };
  return {
    presets: records.slice(0, AREA_PRESET_LIMIT),
    save: (name, { x, y, width, height }) => {
      const [left, top] = [Math.round(x), Math.round(y)];
      const area = { x: left, y: top, width: Math.round(width), height: Math.round(height) };
      change([...newest.current, { id: crypto.randomUUID(), name, ...area }]);
    },
    remove: (id) => change(newest.current.filter((record) => record.id !== id)),
  };
}
