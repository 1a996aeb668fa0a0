/*
 * Keeps the stored areas in React state and mirrors them to the preset cache. The state starts
 * with the legacy records, is replaced when the cache delivers its own, and goes back to the cache
 * through an effect. Saving and removing therefore change only the state.
 */
import { useEffect, useState } from 'react';
import type { PageRectangle } from '#contracts/geometry';
import { AREA_PRESET_LEGACY_SOURCE, type AreaPresetRecord, isAreaPresetRecord } from '#page-services/area-presets';
import { readLegacyPresetRecords } from '#page-services/legacy-presets';
import { usePresetCacheRepository } from '#page-services/use-preset-cache-repository';

/** As many as there are shortcuts for them. */
export const AREA_PRESET_LIMIT = 8;

export interface AreaPresets {
  /** In the order of their shortcuts. */
  presets: AreaPresetRecord[];
  save: (name: string, selection: PageRectangle) => void;
  remove: (id: string) => void;
}

/** The areas that the person has stored, here and in other windows. */
export function useAreaPresets(): AreaPresets {
  // Reads the legacy records once, on the first render, and keeps the same array for later ones.
  const [initialRecords] = useState(() => readLegacyPresetRecords(AREA_PRESET_LEGACY_SOURCE));
  const [records, setRecords] = useState(initialRecords);
  const { persistLocalState } = usePresetCacheRepository<AreaPresetRecord>({
    kind: 'area',
    legacy: AREA_PRESET_LEGACY_SOURCE,
    initialRecords,
    // Filters before cutting, so invalid records take up no place: of ten with three invalid,
    // seven remain.
    decodeRecords: (stored) => stored.filter(isAreaPresetRecord).slice(0, AREA_PRESET_LIMIT),
    applyHydrated: setRecords,
  });
  // Also runs after the first render, with the initial records.
  useEffect(() => persistLocalState(records), [records, persistLocalState]);

  return {
    presets: records.slice(0, AREA_PRESET_LIMIT),
    save: (name, { x, y, width, height }) => {
      const area = {
        x: Math.round(x),
        y: Math.round(y),
        width: Math.round(width),
        height: Math.round(height),
      };
      setRecords((before) => [...before, { id: crypto.randomUUID(), name, ...area }]);
    },
    // Filtering creates a new array, so the effect above runs even if no id matched.
    remove: (id) => setRecords((before) => before.filter((record) => record.id !== id)),
  };
}
