/*
 * Wraps the synchronised preset store for areas: it supplies the conversions for this kind and
 * offers saving and removing on top. Both pass an updater function, so they work on the list the
 * store hands them and not on the one last rendered.
 */
import type { PageRectangle } from '#contracts/base/geometry';
import {
  AREA_PRESET_LEGACY_SOURCE,
  AREA_PRESET_LIMIT,
  type AreaPresetRecord,
  decodeAreaPresets,
  fromRemoteAreaPresets,
  toRemoteAreaPreset,
} from '#page-services/presets/area-presets';
import { useSyncedPresets } from '#page-services/presets/use-synced-presets';

export interface AreaPresets {
  /** Stored areas in the order of their shortcuts. */
  presets: AreaPresetRecord[];
  save: (name: string, selection: PageRectangle) => void;
  remove: (id: string) => void;
}

/** Returns the user's stored areas, synchronised with other windows and machines. */
export function useAreaPresets(): AreaPresets {
  const { presets, setPresets } = useSyncedPresets({
    kind: 'area',
    legacy: AREA_PRESET_LEGACY_SOURCE,
    decodeRecords: decodeAreaPresets,
    toRemote: toRemoteAreaPreset,
    fromRemote: fromRemoteAreaPresets,
  });
  return {
    presets: presets.slice(0, AREA_PRESET_LIMIT),
    save: (name, { x, y, width, height }) => {
      // Rounds each number separately: x 10.4 with width 99.6 becomes 10 and 100.
      const [left, top] = [Math.round(x), Math.round(y)];
      const area = { x: left, y: top, width: Math.round(width), height: Math.round(height) };
      setPresets((saved) => [...saved, { id: crypto.randomUUID(), name, ...area }]);
    },
    // An unknown id leaves the entries as they are.
    remove: (id) => setPresets((saved) => saved.filter((record) => record.id !== id)),
  };
}
