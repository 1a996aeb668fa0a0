import { defineIncoming, definePushes, everyRole, signature } from './define';

export const presetsIncoming = defineIncoming({
  'preset-cache:get': { member: 'getPresetCache', ...everyRole, call: signature<(kind: unknown) => unknown>(1) },
  'preset-cache:replace': {
    member: 'replacePresetCache',
    ...everyRole,
    call: signature<
      (
        kind: unknown,
        baseRevision: unknown,
        records: unknown,
        localUpdatedAtMs: unknown,
        startupPresetId: unknown,
      ) => unknown
    >(5),
  },
  'preset-cache:import-legacy': {
    member: 'importLegacyPresetCache',
    ...everyRole,
    call: signature<(entry: unknown) => unknown>(1),
  },
});

export const presetsPushes = definePushes({
  'preset-cache:updated': { member: 'onPresetCacheChanged', call: signature<(snapshot: unknown) => void>(1) },
});
