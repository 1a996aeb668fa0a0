export const PRESET_KINDS = ['area', 'recording', 'capture', 'subtitle'] as const;
export type PresetKind = (typeof PRESET_KINDS)[number];

/** The stored presets of one kind, as pages get them. */
export interface PresetCacheSnapshot {
  kind: PresetKind;
  /** Increases with every change. A page sends the revision that its change is based on. */
  revision: number;
  /** Records in the pages' own format, which the main process doesn't read. */
  records: unknown[];
  localUpdatedAtMs: number | null;
  startupPresetId: string;
}

/**
 * Result of replacing the presets. After a conflict, the page applies its change to the returned snapshot and tries
 * again.
 */
export type PresetCacheReplacement =
  { ok: true; snapshot: PresetCacheSnapshot } | { ok: false; reason: 'conflict'; snapshot: PresetCacheSnapshot };

/** Presets that an older version stored in a page. */
export interface LegacyPresets {
  importId: string;
  kind: PresetKind;
  records?: unknown[] | undefined;
  localUpdatedAtMs?: number | null | undefined;
  startupPresetId?: string | undefined;
}

export interface LegacyPresetsImport {
  imported: true;
  snapshot: PresetCacheSnapshot;
}
