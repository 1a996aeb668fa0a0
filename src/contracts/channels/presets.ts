/*
 * Declares the calls that read, replace and import cached presets by kind, and the event that
 * sends a new snapshot to pages.
 */
import type {
  LegacyPresets,
  LegacyPresetsImport,
  PresetCacheReplacement,
  PresetCacheSnapshot,
  PresetKind,
} from '../application/presets';
import { defineIncoming, definePushes, everyRole, signature } from './define';

/**
 * A replacement sends the full list of records along with the revision it was based on.
 * `localUpdatedAtMs` may be null but not left out, while `startupPresetId` may be left out and
 * still counts towards the 5.
 */
export const presetsIncoming = defineIncoming({
  'preset-cache:get': {
    member: 'getPresetCache',
    ...everyRole,
    call: signature<(kind: PresetKind) => PresetCacheSnapshot>(1),
  },
  'preset-cache:replace': {
    member: 'replacePresetCache',
    ...everyRole,
    call: signature<
      (
        kind: PresetKind,
        baseRevision: number,
        records: unknown[],
        localUpdatedAtMs: number | null,
        startupPresetId?: string,
      ) => PresetCacheReplacement
    >(5),
  },
  'preset-cache:import-legacy': {
    member: 'importLegacyPresetCache',
    ...everyRole,
    call: signature<(entry: LegacyPresets) => LegacyPresetsImport>(1),
  },
});

/**
 * One event serves all preset kinds.
 */
export const presetsPushes = definePushes({
  'preset-cache:updated': {
    member: 'onPresetCacheChanged',
    call: signature<(snapshot: PresetCacheSnapshot) => void>(1),
  },
});
